import type { DemoReader } from '../reader'
import { reviews } from './marasReviews'

/** The reader `demo`, with more than three years of reading in seven languages. */
export const mara: DemoReader = {
  username: 'demo', name: 'Mara', about: 'more than three years of reading',
  bio: 'Translator in Utrecht. Reads in seven languages, and still buys books for their covers.',
  instagram: 'mara.leest',
  portrait: true, joinedDaysAgo: 1160, minMinutes: 21,
  breaks: [[64, 61], [171, 166], [302, 299], [428, 424], [566, 560], [700, 696], [803, 799], [960, 952], [1101, 1097]],
  goals: [33, 28, 26, 24],
  settings: {
    locale: 'en', favouriteGenres: ['classics', 'crime', 'cozy_fantasy', 'poetry'], shelvesVisibility: 'everyone',
    progressVisibility: 'friends', reminderEnabled: true, reminderTime: '21:00', avoidTopics: ['animal_harm'],
  },
  tracks: [
    {
      pagesPerDay: 23, hour: 21,
      current: { title: 'Wuthering Heights', lastPage: 177, pageCount: 342, dayCount: 12, thisMorning: { pages: 9, minutes: 14 } },
      finished: `
        Persuasion 4
        The Turn of the Screw 4.5
        Kawiarnia pod Żurawiem 3.5
        Dracula 4.5
        North and South 4
        A Kettle for the Dragon 5
        The Time Machine 4
        De sneeuwkoningin 5
        Emma 4.5
        The Moonstone 5
        Anne of Green Gables 4.5
        Die Leiden des jungen Werthers 2.5
        The Picture of Dorian Gray 4.5
        Three Men in a Boat 4
        Little Women 4
        Tres tazas y un muerto 3.5
        Moby-Dick 4.5
        Chéri 4
        Exit 41 3
        The Secret Garden 5
        Schachnovelle 5
        Dom Casmurro 5
        De heks van de kaaswinkel 4
        Sklepy cynamonowe 4.5
        The Great Gatsby 4
        Goblin Market and Other Poems 3.5
        Half My Kitchen 3.5
        Le Grand Meaulnes 4
        Der Schimmelreiter 4
        A Corpse at the Crossword Club 4
        The Moth Queen’s Oath 4.5
        Niebla 4
        Traumnovelle 3.5
        A Room of One’s Own 5
        Le Fantôme de l’Opéra 3.5
        Notre-Dame de Paris 4
        Mushroom Lane Post Office 4.5
        Anna Karenina 5
        Pride and Prejudice 5
        Rimas 3.5
        Das Lied der Aschenfee 3.5
        Kees de jongen 4.5
        We 4
        Nachttram 9 4
        Memórias póstumas de Brás Cubas 4.5
        Der Tod in Venedig 4
        Arsène Lupin, gentleman-cambrioleur 4
        How Rivers Remember 4.5
        To the Lighthouse 5
        Com amor, andar de cima 3
        Frankenstein 4.5
        Les Fleurs du mal 4
        Het huis dat luisterde 3.5
        Undine 3.5
        Amor de perdição 3
        Daddy-Long-Legs 4.5
        De stille kracht 4.5
        Strange Case of Dr Jekyll and Mr Hyde 4
        Gitanjali 3.5
        Kein Gebet für dich 2
        The Awakening 4.5
        Cyrano de Bergerac 5
        Le Mystère de la chambre jaune 3.5
        Der Sandmann 4
        O cortiço 3.5
        Everyone Leaves in June 3.5
        Les Liaisons dangereuses 4.5
        Carmilla 4
        Wesele 3
        20,000 Leagues Under the Sea 3.5
        Cuentos de amor de locura y de muerte 4.5
        Tussen twee semesters 3
        Mrs Dalloway 4.5
        The Yellow Wallpaper 5
        Peter Schlemihls wundersame Geschichte 4
        Narrative of the Life of Frederick Douglass 5
        A Study in Scarlet 3.5
        Azul… 3
        The Secret Agent 3.5
        Kot i kosmonauta 4.5
        La vida es sueño 4
        The Invisible Man 3
        Een zwerver verliefd 3
        The War of the Worlds 4
        Iracema 3
        Das Stunden-Buch 4.5
        Silence, trois points 3.5
        The Raven and Other Poems 4
        The Thirty-Nine Steps 3.5
        Romancero gitano 4.5
        R.U.R. 4
        Rubáiyát of Omar Khayyám 4
        The Call of Cthulhu 3
        Leaves of Grass 3.5
        The Prophet 2.5
        Nussknacker und Mausekönig 4`,
    },
    {
      pagesPerDay: 15, hour: 8, format: 'audio', daysBetweenBooks: 34,
      current: { title: 'Great Expectations', lastPage: 212 },
      finished: `
        A Christmas Carol 5
        The Wednesday Cake Rebellion 4
        The Wind in the Willows 4.5
        Die Welt von Gestern 5
        The Call of the Wild 4
        The Innocence of Father Brown 4
        South 4.5
        Brot & Zeit 3.5
        The Lost World 3.5`,
    },
    // Mara reads these books with friends, who write about them in `socialData.ts`.
    { pagesPerDay: 13, hour: 19, current: { title: 'Jane Eyre', lastPage: 216, dayCount: 13 } },
    { pagesPerDay: 11, hour: 17, current: { title: 'The Enchanted April', lastPage: 98, dayCount: 8 } },
    { pagesPerDay: 11, hour: 19, endedDaysAgo: 66, finished: 'The Hound of the Baskervilles 4.5' },
    { pagesPerDay: 10, hour: 17, endedDaysAgo: 30, finished: 'A Room with a View 4.5' },
  ],
  tbr: [
    'Os Maias', 'Tod in Strandkorb 14', 'The Age of Innocence', 'Effi Briest', 'Kokoro', 'Salt, Antler, Crown',
    'The Gardener of Deimos', 'Un citron pour Odette', 'Schleuse 7', 'Les Misérables', 'Le Comte de Monte-Cristo',
    'Der Zauberberg', 'Lalka', 'Don Quijote de la Mancha', 'El reino bajo la sal', 'Eline Vere', 'I Am a Cat',
    'Do One Thing Slowly', 'Osudy dobrého vojáka Švejka', 'Kransen', 'La coscienza di Zeno', 'Du côté de chez Swann',
    'Walden', 'On the Origin of Species', 'Martín Fierro', 'Macunaíma', 'Demon ruchu', 'Na srebrnym globie',
    'Quo vadis', 'Ziemia obiecana', 'Faraon', 'Chłopi', 'La Regenta', 'O crime do Padre Amaro',
  ],
  paused: { Middlemarch: 310, 'Os Lusíadas': 84 },
  dnf: {
    Ulysses: 92, 'Also sprach Zarathustra': 61, 'Bite the Rose': 118, Flatland: 40,
    'The Story of My Experiments with Truth': 133,
  },
  imported: `
    Alice in Wonderland 4
    Treasure Island 4
    Peter Pan 4
    The Wizard of Oz 3
    The Jungle Book 3
    Heidi 4
    Nils Holgerssons underbara resa 5
    Le avventure di Pinocchio 3
    Uit het leven van Dik Trom 4
    De H.B.S.-tijd van Joop ter Heul 5
    De kleine Johannes 4
    W pustyni i w puszczy 3
    Król Maciuś Pierwszy 5
    A Christmas Carol 5
    Les Trois Mousquetaires 4
    Le Tour du monde en quatre-vingts jours 4
    Voyage au centre de la Terre 3
    Max Havelaar 4
    Camera Obscura 3
    De leeuw van Vlaanderen 2
    Lof der zotheid 4
    Faust 4
    Die Leiden des jungen Werthers 5
    Candide 5
    Crime and Punishment 5
    Pride and Prejudice 5
    The Great Gatsby 3
    Die Verwandlung 5
    Der Process 4
    Germinal 4
    Madame Bovary 4
    Buddenbrooks 5
    Pan Tadeusz 3
    Lazarillo de Tormes 4
    Et dukkehjem 5`,
  shelves: {
    'Read aloud to anyone who stays': ['Cyrano de Bergerac', 'A Christmas Carol', 'Candide', 'Three Men in a Boat', 'The Wind in the Willows', 'De sneeuwkoningin'],
    'Gothic winter': ['Dracula', 'Carmilla', 'The Turn of the Screw', 'Wuthering Heights', 'Jane Eyre', 'Der Sandmann', 'Le Fantôme de l’Opéra', 'Frankenstein', 'The Yellow Wallpaper'],
    'Lent out (Sophie!)': ['Chéri', 'Le Grand Meaulnes', 'The Secret Garden'],
  },
  reviews,
}
