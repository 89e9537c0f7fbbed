import type { Locale } from '@contract/keys'

// Words that occur in titles, in the seven languages of Ruvo. Search, imports, tips and challenges use them.

/** Articles at the beginning of a title, which are ignored in alphabetical order. */
export const articles: Record<Locale, string[]> = {
  en: ['the', 'a', 'an'], nl: ['de', 'het', 'een'], de: ['der', 'die', 'das', 'ein', 'eine'],
  fr: ['le', 'la', 'les', 'un', 'une'], es: ['el', 'la', 'un', 'una'], pt: ['o', 'a', 'os', 'as', 'um', 'uma'], pl: [],
}

// The patterns below are parts of regular expressions. They match titles as printed and as normalized by `search_key`.

/** Articles in all languages, which readers may add to a title or leave out. */
export const articlePattern = [...new Set([...Object.values(articles).flat(), 'den', 'los', 'las'])].join('|')

/** Words for "book". A numbered book may contain several volumes: "Saga: Book One" has the first three. */
export const bookWordPattern = 'book|boek|buch|livre|libro|livro|ksi[eę]ga'
/** Words that may precede the number of a volume. */
export const volumePattern = `${bookWordPattern}|vol(umen?)?|part|deel|dl|band|bd|teil|tome|partie|tomo?|parte|cz([eę][sś][cć])?`

/** Words that always mean several books in one. "Trilogy" is missing, since a trilogy may be a single book. */
export const boxSetPattern = 'box(ed)?[ -]?sets?|omnibus|coffret|int[eé]grale|schuber|sammelband|gesamtausgabe|estuche'

/** The spellings of small numbers, as normalized by `search_key`. Each line has all spellings of one number. */
export const numberSpellingLists = `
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

/** Spellings that mean a number only in the name of a volume. Elsewhere they are articles, other words or letters. */
const volumeNumberSpellingLists = `
1 one een eins un une uno una um uma jeden i
2 ii
3 iii
4 iv
5 v
6 vi
7 vii
8 viii
9 ix
10 x
`.trim().split('\n').map(line => line.split(' '))

/** The number of a volume by its spelling. */
export const volumeNumbers = new Map([...numberSpellingLists, ...volumeNumberSpellingLists].flatMap(spellings => {
  const number = parseInt(spellings[0] ?? '')
  return spellings.map(spelling => [spelling, number] as const)
}))
