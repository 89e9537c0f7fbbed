// Titles as people type them in their own way: 50 shades, 3 musketeers, mocking bird. All as `search_key` writes them.

/** Small numbers as the seven languages write them, the forms of one number in a line. */
const numbers = `
2 two twee zwei deux dos dois duas dwa dwie dwoje
3 three drie drei trois tres trzy trzej
4 four vier quatre cuatro quatro cztery czterej
5 five vijf funf cinq cinco piec
6 six zes sechs seis szesc
7 seven zeven sieben sept siete sete siedem
8 eight acht huit ocho oito osiem
9 nine negen neun neuf nueve nove dziewiec
10 ten tien zehn dix diez dez dziesiec
11 eleven elf onze once jedenascie
12 twelve twaalf zwolf douze doce doze dwanascie
13 thirteen dertien dreizehn treize trece treze trzynascie
20 twenty twintig zwanzig vingt veinte vinte dwadziescia
30 thirty dertig dreissig trente treinta trinta trzydziesci
40 forty veertig vierzig quarante cuarenta quarenta czterdziesci
50 fifty vijftig funfzig cinquante cincuenta cinquenta piecdziesiat
80 eighty tachtig achtzig ochenta oitenta osiemdziesiat
100 hundred honderd hundert cent cien cem sto
1000 thousand duizend tausend mille mil tysiac
`.trim().split('\n').map(line => line.split(' '))

const formsOf = (word: string): string[] => numbers.find(forms => forms.includes(word)) ?? [word]

/**
 * Other ways to write a text, each a list of words with the forms that one may have: numbers in digits or words, and
 * two neighbours as one word. The text itself is none of them.
 */
export function otherWords(text: string): string[][][] {
  const words = text.split(' ')
  const joined = words.slice(1).map((word, at) => [...words.slice(0, at), `${words[at]}${word}`, ...words.slice(at + 2)])
  const ways = [words, ...joined].map(way => way.map(formsOf))
  return ways.filter((way, at) => at > 0 || way.some(forms => forms.length > 1))
}
