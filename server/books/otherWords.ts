import { allArticles } from '../challenges/titles'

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
1st first eerste erste premier premiere primero primera primeiro primeira pierwszy pierwsza
2nd second tweede zweite deuxieme segundo segunda drugi druga
3rd third derde dritte troisieme tercero tercera terceiro terceira trzeci trzecia
4th fourth vierde vierte quatrieme cuarto cuarta quarto quarta czwarty czwarta
5th 5e fifth vijfde funfte cinquieme quinto quinta piaty piata
6th 6e sixth zesde sechste sixieme sexto sexta szosty szosta
7th 7e seventh zevende siebte septieme septimo septima setimo setima siodmy siodma
8th 8e eighth achtste achte huitieme octavo octava oitavo oitava osmy osma
9th 9e ninth negende neunte neuvieme noveno novena nono nona dziewiaty dziewiata
10th 10e tenth tiende zehnte dixieme decimo decima dziesiaty dziesiata
`.trim().split('\n').map(line => line.split(' '))

export const formsOf = (word: string): string[] => numbers.find(forms => forms.includes(word)) ?? [word]

const articles = [...allArticles, 'den', 'los', 'las'].join('|')
const links = 'and|und|en|et|y|e|i|by|van|von|par|por|przez'
const added = new RegExp([
  `(?<=\\s)(${articles}|${links})\\s`, '(?<=\\s)d[\'’]', `^(${articles})\\s(?=\\S+\\s)`,
  // A bracket is all that there is when no word stands before it.
  '(?<=[\\p{L}\\d]\\S*)\\s\\([^()]*\\)$',
].join('|'), 'giu')

/** Without what readers add to a title: Notes from the Underground, Eleanor and Park, Emma by Austen (Paperback). */
export const withoutAdded = (text: string) => text.replace(added, '')

/** Der Drachenläufer is called Drachenläufer. */
export const withoutArticle = (text: string) => text.replace(new RegExp(`^(${articles}) `), '')

const volumes = 'book|vol|volume|band|teil|deel|boek|tome|livre|libro|livro|tomo?'
const ofSeries = new RegExp(`^(.+?)( (${volumes}))?( \\d{1,2}| series?| reihe| trilog(y|ie|ia)| saga)$`)

/** The series of which a text names a volume, or all: Harry Potter 4, Harry Potter Band 4, Hunger Games trilogy. */
export const seriesIn = (text: string): string | undefined => ofSeries.exec(text)?.[1]

/** A pasted page would have hundreds of ways, and hold up everybody while the database goes through them. */
const mostWords = 12

/**
 * Other ways to write a text, each a list of words with the forms that one may have: without some words (`bare`),
 * numbers in digits or words, and two neighbours as one word. The text itself is none of them.
 */
export function otherWords(text: string, bare: string): string[][][] {
  const words = text.split(' ')
  const neighbours = words.length > mostWords ? [] : words.slice(1)
  const joined = neighbours.map((word, at) => [...words.slice(0, at), `${words[at]}${word}`, ...words.slice(at + 2)])
  const ways = [words, bare.split(' '), ...joined].map(way => way.map(formsOf))
  return ways.filter(way => way.join(' ') !== text)
}
