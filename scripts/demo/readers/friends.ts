/*
 * Describes five demo readers as plain data and exports them as one list. Nothing is calculated
 * here: days and pages are counted back from today when the libraries are filled. Titles tie the
 * parts together, so a title needs the same spelling, curly apostrophes included, in tracks, lists
 * and reviews, and the catalogue has to find it. A review whose title matches no imported book and
 * no finished reading is silently left out. Rated lists have one book per line, and the rating is
 * the last number: `Schleuse 7 4.5` is the title `Schleuse 7` with 4.5.
 */
import type { DemoReader } from '../reader'

// Mara's friends. Each prefers other genres, and has some books without covers.

const jonas: DemoReader = {
  username: 'jonas', name: 'Jonas', about: 'who reads crime on night trains',
  bio: 'Night trains, cold cases, strong tea. If the butler did it I want my money back.',
  portrait: true, joinedDaysAgo: 420, minMinutes: 20, breaks: [[33, 30], [140, 129], [330, 318]], goals: [24, 20],
  settings: { favouriteGenres: ['crime', 'thriller'], shelvesVisibility: 'everyone', theme: 'thriller', skin: 'thriller' },
  tracks: [
    {
      pagesPerDay: 24, hour: 22, current: { title: 'Tod in Strandkorb 14', lastPage: 171 },
      finished: `
        Moby-Dick 3
        The Thursday Murder Club 4
        A Corpse at the Crossword Club 4.5
        In the Woods 4.5
        The Moonstone 5
        Exit 41 4
        And Then There Were None 5
        Schleuse 7 4.5
        The Silent Patient 3
        Arsène Lupin, gentleman-cambrioleur 4
        Gone Girl 4
        Le Mystère de la chambre jaune 4.5
        The Name of the Rose 5
        A Study in Scarlet 4
        The Murder of Roger Ackroyd 5
        The Secret Agent 3.5
        Het huis dat luisterde 3.5
        The Thirty-Nine Steps 4
        Das Parfum 4.5
        Tschick 4.5
        The Innocence of Father Brown 4
        Tres tazas y un muerto 3.5
        The Body in the Library 4
        Crime and Punishment 4.5`,
    },
    { pagesPerDay: 12, hour: 19, endedDaysAgo: 67, finished: 'The Hound of the Baskervilles 5' },
  ],
  tbr: ['Dracula', 'The Secret History', 'Rebecca', 'The Gardener of Deimos', 'Der Vorleser', 'Salt, Antler, Crown'],
  imported: `
    Great Expectations 4.5
    Jane Eyre 4
    Le Comte de Monte-Cristo 5`,
  reviews: {
    'Great Expectations': {
      text: 'Begins with a convict and ends with everybody’s lawyer. Wemmick has a drawbridge. I want a drawbridge.',
      pace: 'medium', drivenBy: 'both', moods: ['reflective', 'funny'], visibility: 'everyone',
    },
    'Jane Eyre': {
      text: 'My kind of house: draughts, a locked door, and nobody asks the servants. Jane would have made inspector.',
      pace: 'medium', drivenBy: 'characters', moods: ['dark', 'romantic'], visibility: 'everyone',
      warnings: [{ topic: 'mental_distress', strength: 'moderate' }, { topic: 'abuse', strength: 'moderate' }],
    },
    'Le Comte de Monte-Cristo': {
      text: 'Twelve hundred pages of a man who keeps his diary better than I do. Not one too many.',
      pace: 'fast', drivenBy: 'story', moods: ['adventurous', 'tense'], visibility: 'everyone',
    },
    'Moby-Dick': { text: 'Mara made me. I admire it the way one admires a very large church.', pace: 'slow', moods: ['adventurous'] },
    'Schleuse 7': {
      text: 'The lock keeper, the barge, the missing ninety minutes. Read it before somebody tells you.',
      pace: 'fast', drivenBy: 'story', moods: ['tense', 'dark'], visibility: 'everyone',
      warnings: [{ topic: 'violence', strength: 'moderate' }],
    },
    'The Moonstone': {
      text: 'The grandfather of them all and still the sharpest at the table.', pace: 'medium', drivenBy: 'both',
      moods: ['mysterious', 'funny'], visibility: 'everyone',
    },
    'The Murder of Roger Ackroyd': { text: 'I was so angry I started again from page one.', pace: 'fast', moods: ['mysterious'], visibility: 'everyone' },
    'The Name of the Rose': { text: 'A murder mystery with a reading list. Skip nothing, not even the Latin.', pace: 'slow', moods: ['mysterious', 'informative'] },
    'The Hound of the Baskervilles': { text: 'Third time. The boot still gets me.', pace: 'fast', moods: ['mysterious', 'tense'], visibility: 'everyone' },
  },
}

/**
 * The main track runs until yesterday, since it has no `endedDaysAgo`. The other two share an hour
 * but not their days: one ended 31 days ago, which leaves room for the nine reading days of the
 * current one. Without `dayCount`, 131 pages at 12 per day would take about 11. The three imported
 * titles are in no track, so their reviews belong to the imported books. In `breaks` the larger
 * number comes first, because days count back: `[90, 85]` is the six days from 90 to 85 days ago.
 * The portrait is read from `portraits/ines.svg`, a name built from `username`.
 */
const ines: DemoReader = {
  username: 'ines', name: 'Inês', about: 'who reads poems at the harbour',
  bio: 'Porto. Poemas ao pequeno-almoço, romances à noite.',
  instagram: 'ines.a.ler',
  portrait: true, joinedDaysAgo: 425, minMinutes: 22, breaks: [[90, 85], [260, 250], [500, 489]], goals: [26, 20],
  settings: { locale: 'pt', favouriteGenres: ['poetry', 'literary', 'romance'], shelvesVisibility: 'everyone', progressVisibility: 'everyone' },
  tracks: [
    {
      pagesPerDay: 20, hour: 20.5, current: { title: 'Livro do Desassossego', lastPage: 122 },
      finished: `
        Persuasion 5
        Ensaio sobre a Cegueira 4.5
        Com amor, andar de cima 4
        Dom Casmurro 5
        Anna Karenina 4.5
        Rimas 4
        Chéri 4
        Circe 4.5
        Memórias póstumas de Brás Cubas 5
        Romancero gitano 5
        O crime do Padre Amaro 4
        Normal People 3.5
        The Age of Innocence 4.5
        Os Maias 5
        Les Fleurs du mal 4
        Iracema 3.5
        Half My Kitchen 3.5
        Amor de perdição 3
        Goblin Market and Other Poems 4
        O cortiço 4
        Gitanjali 4.5
        Pride and Prejudice 4.5
        Os Lusíadas 4
        Azul… 3.5`,
    },
    { pagesPerDay: 12, hour: 17, current: { title: 'The Enchanted April', lastPage: 131, dayCount: 9 } },
    { pagesPerDay: 12, hour: 17, endedDaysAgo: 31, finished: 'A Room with a View 4' },
  ],
  tbr: ['Mrs Dalloway', 'El reino bajo la sal', 'Macunaíma', 'Beloved', 'Un citron pour Odette', 'Salt, Antler, Crown', 'Effi Briest'],
  imported: `
    Wuthering Heights 5
    Jane Eyre 5
    The Guernsey Literary and Potato Peel Pie Society 4`,
  reviews: {
    'Wuthering Heights': {
      text: 'Nobody in it is nice and I would follow all of them out into the storm. Read it in November, with a dog.',
      pace: 'medium', drivenBy: 'characters', moods: ['dark', 'emotional', 'romantic'], visibility: 'everyone',
      warnings: [{ topic: 'abuse', strength: 'heavy' }, { topic: 'death_grief', strength: 'moderate' }],
    },
    'Jane Eyre': {
      text: 'Reader, she married him, and she asks nobody: she tells us.', pace: 'medium', drivenBy: 'characters',
      moods: ['romantic', 'reflective', 'hopeful'], visibility: 'everyone',
    },
    'The Guernsey Literary and Potato Peel Pie Society': {
      text: 'Letters, an island, a very bad pie. I wrote to three people afterwards.',
      pace: 'medium', drivenBy: 'characters', moods: ['hopeful', 'emotional'], visibility: 'everyone',
    },
    'Os Maias': {
      text: 'Todos os portugueses foram obrigados a lê-lo aos dezasseis anos. Leiam-no outra vez aos trinta: é outro livro, e muito mais engraçado.',
      pace: 'slow', drivenBy: 'characters', moods: ['funny', 'sad', 'romantic'], visibility: 'everyone',
    },
    'Dom Casmurro': {
      text: 'Capitu, sempre. Não discuto.', pace: 'medium', drivenBy: 'characters', moods: ['mysterious', 'reflective'],
      visibility: 'everyone',
    },
    'Ensaio sobre a Cegueira': {
      text: 'Not a book for the evening. I read the last third with all the lights on.', pace: 'medium', moods: ['dark', 'tense'],
      warnings: [{ topic: 'sexual_violence', strength: 'heavy' }, { topic: 'violence', strength: 'heavy' }], visibility: 'everyone',
    },
    Persuasion: { text: 'Half agony, half hope. Wholly mine.', pace: 'slow', moods: ['romantic', 'hopeful'], visibility: 'everyone' },
    'A Room with a View': { text: 'I closed it and booked Florence.', pace: 'medium', moods: ['romantic', 'lighthearted'], visibility: 'everyone' },
  },
}

/**
 * There is no `portrait`, so the account gets no picture. Two books are in progress at once. For
 * the second, `dayCount: 13` makes 262 pages take 13 reading days, about 20 pages each, where the
 * 16 of `pagesPerDay` would need more than 16 days. The review of `The Secret Garden` names no
 * visibility and gets the default `friends`, while the other five are for everyone. The TBR runs
 * from the newest entry to the oldest, so a title put at the front becomes the latest addition and
 * pushes the others further back.
 */
const sophie: DemoReader = {
  username: 'sophie', name: 'Sophie Marchand', about: 'who borrows books and forgets it',
  bio: 'Lyon. I borrow books and return them with tea stains.',
  joinedDaysAgo: 420, minMinutes: 20, breaks: [[21, 20], [118, 108], [400, 390]], goals: [22, 20],
  settings: { favouriteGenres: ['romance', 'feelgood', 'classics'], shelvesVisibility: 'friends' },
  tracks: [
    {
      pagesPerDay: 19, hour: 21.3, current: { title: 'The Guernsey Literary and Potato Peel Pie Society', lastPage: 88 },
      finished: `
        Emma 4
        Un citron pour Odette 4.5
        L’Élégance du hérisson 4.5
        North and South 5
        Le Grand Meaulnes 4
        The Secret Garden 4.5
        A Man Called Ove 4
        Bonjour tristesse 4.5
        Persuasion 4.5
        The Wednesday Cake Rebellion 4
        Remarkably Bright Creatures 4.5
        Chéri 3.5
        Little Women 4.5
        Cyrano de Bergerac 5
        Lessons in Chemistry 4
        Madame Bovary 3.5
        Daddy-Long-Legs 4.5
        A Kettle for the Dragon 4
        Anne of Green Gables 5
        Eleanor Oliphant Is Completely Fine 4`,
    },
    { pagesPerDay: 16, hour: 19, current: { title: 'Jane Eyre', lastPage: 262, dayCount: 13 } },
    { pagesPerDay: 11, hour: 17, endedDaysAgo: 29, finished: 'A Room with a View 5' },
  ],
  tbr: ['The Age of Innocence', 'Les Misérables', 'Mushroom Lane Post Office', 'Salt, Antler, Crown', 'Wuthering Heights', 'Mrs Dalloway'],
  imported: `
    Great Expectations 4
    Legends & Lattes 4.5`,
  reviews: {
    'Great Expectations': {
      text: 'I stopped all the clocks in my flat for a joke and missed work. Miss Havisham gets a star of her own.',
      pace: 'slow', drivenBy: 'characters', moods: ['sad', 'funny'], visibility: 'everyone',
    },
    'Legends & Lattes': {
      text: 'The only book that has ever made me want to renovate something. There are cinnamon rolls.',
      pace: 'slow', drivenBy: 'characters', moods: ['relaxing', 'hopeful', 'lighthearted'], visibility: 'everyone',
    },
    'North and South': { text: 'That last scene at the station. I missed my stop.', pace: 'slow', moods: ['romantic', 'emotional'], visibility: 'everyone' },
    'Un citron pour Odette': {
      text: 'Une vieille dame, un citronnier et toute une cage d’escalier qui s’en mêle. J’ai ri dans le métro.',
      pace: 'medium', drivenBy: 'characters', moods: ['funny', 'hopeful'], visibility: 'everyone',
    },
    'The Secret Garden': { text: 'Borrowed from Mara. It now has one (1) tea stain. I’m sorry.', pace: 'slow', moods: ['relaxing', 'hopeful'] },
    'A Kettle for the Dragon': { text: 'I’d like a sequel about the kettle.', pace: 'slow', moods: ['relaxing', 'funny'], visibility: 'everyone' },
  },
}

/**
 * The main track is read as ebooks: `format` belongs to a track, not to a single book. `dnf` gives
 * the last page that was read, so that book stops at page 412. It gets no reading sessions and
 * therefore adds nothing to the stamps. The single goal is for this year, so last year has neither
 * a goal nor a challenge for the number of books. `imported` has just one line, which is parsed
 * like a longer list: the title `Wuthering Heights` with the rating 4. Its review goes to that
 * imported book, since no track finishes the title.
 */
const tomek: DemoReader = {
  username: 'tomek', name: 'Tomek Zieliński', about: 'who reads of other planets',
  bio: 'Robots, ghosts and the occasional robot ghost. Kraków.',
  joinedDaysAgo: 305, minMinutes: 21, breaks: [[55, 46], [210, 201]], goals: [20],
  settings: { locale: 'pl', favouriteGenres: ['scifi', 'horror', 'fantasy'], shelvesVisibility: 'everyone', theme: 'scifi', skin: 'scifi' },
  tracks: [
    {
      pagesPerDay: 22, hour: 22, format: 'ebook', current: { title: 'Na srebrnym globie', lastPage: 204 },
      finished: `
        The Gardener of Deimos 4.5
        Solaris 5
        Demon ruchu 4.5
        Dune 4.5
        We 4.5
        The War of the Worlds 4
        Piranesi 5
        Kot i kosmonauta 4
        Project Hail Mary 4.5
        Dracula 4
        Roadside Picnic 5
        The Call of Cthulhu 4
        The Shining 4
        R.U.R. 4
        Frankenstein 4.5
        Ostatnie życzenie 4.5
        The Time Machine 4
        The Martian 4
        The Invisible Man 3.5`,
    },
    { pagesPerDay: 10, hour: 19, endedDaysAgo: 69, finished: 'The Hound of the Baskervilles 4' },
  ],
  tbr: ['The Lost World', 'Klara and the Sun', 'Mexican Gothic', 'Salt, Antler, Crown', 'Faraon'],
  dnf: { It: 412 },
  imported: 'Wuthering Heights 4',
  reviews: {
    'Wuthering Heights': {
      text: 'The best ghost in English knocks on a window in chapter three. After that the living are worse.',
      pace: 'medium', drivenBy: 'both', moods: ['dark', 'mysterious'], visibility: 'everyone',
    },
    Solaris: {
      text: 'Ocean patrzy. Czytam co dwa lata i za każdym razem jest mądrzejszy ode mnie.', pace: 'slow',
      moods: ['reflective', 'mysterious'], visibility: 'everyone',
    },
    'The Gardener of Deimos': {
      text: 'Tomatoes on a moon of Mars, and one of them is lying. Delightful.', pace: 'medium', moods: ['mysterious', 'hopeful'],
      visibility: 'everyone',
    },
    'Project Hail Mary': { text: 'Fist my bump.', pace: 'fast', moods: ['adventurous', 'funny', 'hopeful'], visibility: 'everyone' },
    Dracula: { text: 'The captain’s log is the best horror story inside a horror story.', pace: 'medium', moods: ['dark', 'tense'], visibility: 'everyone' },
  },
}

/**
 * Several optional fields are absent, and the library copes with each: without `imported` there is
 * no import and no badge for one, and without `reviews` the lookup gives undefined, which adds
 * nothing. The goal of 15 books is for this year. Its challenge starts on the day of joining, 285
 * days ago, if that is later than 2 January, and otherwise on 2 January. `dayCount: 8` makes the
 * 70 pages of the current book on the second track take eight reading days, about 9 pages each,
 * slower than the track's 12. The break from 75 to 60 days ago lasts 16 days.
 */
const daan: DemoReader = {
  username: 'daan', name: 'Daan Visser', about: 'who shows his shelf to nobody',
  bio: 'Leest. Vraag niet wat.',
  joinedDaysAgo: 285, minMinutes: 20, breaks: [[75, 60]], goals: [15],
  settings: {
    locale: 'nl', favouriteGenres: ['literary', 'nonfiction'], shelvesVisibility: 'private', reviewsVisibility: 'private',
    progressVisibility: 'private',
  },
  tracks: [
    {
      pagesPerDay: 18, hour: 21, current: { title: 'De avond is ongemak', lastPage: 60 },
      finished: `
        Het smelt 4
        De stille kracht 4.5
        Stoner 5
        Half My Kitchen 5
        Max Havelaar 4
        Sapiens 3.5
        Kees de jongen 5
        Het diner 4
        Tussen twee semesters 4.5
        How Rivers Remember 4
        Buddenbrooks 4.5`,
    },
    { pagesPerDay: 12, hour: 17, current: { title: 'The Enchanted April', lastPage: 70, dayCount: 8 } },
    { pagesPerDay: 13, hour: 17, endedDaysAgo: 33, finished: 'A Room with a View 4.5' },
  ],
  tbr: ['Eline Vere', 'Com amor, andar de cima', 'Salt, Antler, Crown'],
}

/**
 * Only readers in this list are exported, so a new one has to be added here too. Each `username`
 * must be unique: user ids are kept in a map by username, where a second entry would replace the
 * first, and the email address is built from it. It is also part of the random seeds, so renaming
 * a reader changes how long books wait on the TBR. Some tracks meet: `The Hound of the
 * Baskervilles` is finished 67 days ago by one reader and 69 by another, and `A Room with a View`
 * 29, 31 and 33 days ago. Changing one `endedDaysAgo` moves those readings apart.
 */
export const friends = [jonas, ines, sophie, tomek, daan]
