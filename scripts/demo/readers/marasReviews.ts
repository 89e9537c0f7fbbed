/*
 * Holds what Mara wrote about some of her finished books, as plain data that `mara.ts` puts into
 * her `DemoReader`. Each key is a title from a `finished` list there, be it on the main track, the
 * audio track or a track with `endedDaysAgo`. The stars stand behind the title in that list and
 * not here, so text and rating must be kept in step by hand. The text on 'Die Leiden des jungen
 * Werthers', for instance, speaks of five stars at seventeen and two and a half now, which fits
 * the 5 in `imported` and the 2.5 in `finished`.
 */
import type { Review } from '../reader'

/**
 * The key type is `string`, so the compiler does not notice a title that differs from the one in
 * `mara.ts`. Accents and the curly ’ in 'The Moth Queen’s Oath' have to be the same characters in
 * both places. A finished book may go without a review: looking up 'Chéri' gives `undefined`. Each
 * entry here has a text, a pace and one to three moods, while the other fields are left out where
 * they don't apply, such as `drivenBy` for 'South'. `spoiler` marks the two texts that discuss how
 * a book turns out.
 */
export const reviews: Record<string, Review> = {
  Persuasion: {
    text: 'The quietest Austen and the one that hurts. I knew the letter was coming and still read it standing up in the kitchen.',
    moods: ['romantic', 'reflective', 'hopeful'], pace: 'slow', drivenBy: 'characters',
  },
  'The Turn of the Screw': {
    text: 'Finished it at eleven at night in an old house. Do not do this. I still can’t say whether there are ghosts, and I have read it three times in three languages.',
    moods: ['dark', 'tense', 'mysterious'], pace: 'medium', drivenBy: 'both',
    warnings: [{ topic: 'mental_distress', strength: 'moderate' }, { topic: 'death_grief', strength: 'light' }],
  },
  'Kawiarnia pod Żurawiem': {
    text: 'A café, a widow, far too much cheesecake. My Polish needed the holiday and so did I.',
    moods: ['relaxing', 'lighthearted'], pace: 'medium', drivenBy: 'characters',
  },
  Dracula: {
    text: 'The first four chapters are perfect. After that everybody is very busy with train timetables, and I loved that too.',
    moods: ['dark', 'tense', 'adventurous'], pace: 'medium', drivenBy: 'story',
    warnings: [{ topic: 'violence', strength: 'moderate' }, { topic: 'sexism', strength: 'light' }],
  },
  'North and South': {
    text: 'Come for Mr Thornton, stay for the strike. Margaret Hale is the only heroine of her century I would hire.',
    moods: ['romantic', 'emotional'], pace: 'slow', drivenBy: 'both',
    warnings: [{ topic: 'death_grief', strength: 'heavy' }, { topic: 'illness', strength: 'moderate' }],
  },
  'A Kettle for the Dragon': {
    text: 'A retired dragon learns to make tea. Nothing else happens and I would not change a page.',
    moods: ['relaxing', 'funny', 'hopeful'], pace: 'slow', drivenBy: 'characters', visibility: 'everyone',
  },
  Emma: {
    text: 'Insufferable until Box Hill, then I wanted to hug her. Reading it slowly is the trick: every second sentence is a joke on somebody.',
    moods: ['funny', 'romantic'], pace: 'medium', drivenBy: 'characters', visibility: 'everyone',
  },
  'The Moonstone': {
    text: 'Five narrators and each of them sure of being the sensible one. Miss Clack and her tracts had me laughing on the train. I did not guess it.',
    moods: ['mysterious', 'funny'], pace: 'medium', drivenBy: 'both', visibility: 'everyone',
    warnings: [{ topic: 'racism', strength: 'moderate' }, { topic: 'addiction', strength: 'moderate' }, { topic: 'suicide', strength: 'moderate' }],
  },
  'Die Leiden des jungen Werthers': {
    text: 'Five stars at seventeen, two and a half now. I’m afraid I have become Albert.',
    moods: ['sad', 'emotional'], pace: 'slow', drivenBy: 'characters',
    warnings: [{ topic: 'suicide', strength: 'heavy' }, { topic: 'mental_distress', strength: 'heavy' }],
  },
  'The Picture of Dorian Gray': {
    text: 'Every line of Lord Henry’s could be printed on a mug, and every one of them ruins somebody.',
    moods: ['dark', 'reflective'], pace: 'medium', drivenBy: 'both',
    warnings: [{ topic: 'suicide', strength: 'moderate' }, { topic: 'violence', strength: 'moderate' }],
  },
  'Little Women': {
    text: 'I had forgotten how cross Jo is. Good. I’m still not over the manuscript in the fire.',
    moods: ['emotional', 'hopeful'], pace: 'medium', drivenBy: 'characters',
    warnings: [{ topic: 'death_grief', strength: 'heavy' }, { topic: 'illness', strength: 'moderate' }],
  },
  'Moby-Dick': {
    text: 'Nobody told me it is funny. Yes, there are forty pages about rope. By then I wanted forty more.',
    moods: ['adventurous', 'reflective'], pace: 'slow', drivenBy: 'both', visibility: 'everyone',
    warnings: [{ topic: 'animal_harm', strength: 'heavy' }],
  },
  'The Secret Garden': {
    text: 'Read in a week of rain with the window open. It still works on me, robin and all.',
    moods: ['hopeful', 'relaxing'], pace: 'slow', drivenBy: 'characters',
  },
  Schachnovelle: {
    text: 'A hundred pages and no spare word. I’d give a finger to have translated it.',
    moods: ['tense', 'dark'], pace: 'fast', drivenBy: 'both', visibility: 'everyone',
    warnings: [{ topic: 'mental_distress', strength: 'heavy' }, { topic: 'war', strength: 'moderate' }],
  },
  'Dom Casmurro': {
    text: 'Did she or didn’t she? The narrator is a lawyer arguing against his own wife for 240 pages, and I acquit her on every one.',
    moods: ['mysterious', 'funny', 'reflective'], pace: 'medium', drivenBy: 'characters', spoiler: true,
  },
  'De heks van de kaaswinkel': {
    text: 'Gekocht om de titel, uitgelezen met een plak belegen erbij. De kat steelt iedere scène.',
    moods: ['funny', 'relaxing'], pace: 'medium', drivenBy: 'characters',
  },
  'Sklepy cynamonowe': {
    text: 'Three pages an evening, dictionary on my knee. Every sentence grows leaves.',
    moods: ['reflective', 'mysterious'], pace: 'slow', drivenBy: 'both',
  },
  'The Great Gatsby': {
    text: 'Better than at school, where I missed that Nick isn’t as honest as he says.',
    moods: ['sad', 'reflective'], pace: 'fast', drivenBy: 'characters',
  },
  'A Corpse at the Crossword Club': {
    text: 'The murderer is 14 across. That’s no spoiler, that’s the blurb.',
    moods: ['funny', 'mysterious'], pace: 'fast', drivenBy: 'story',
    warnings: [{ topic: 'death_grief', strength: 'light' }],
  },
  'The Moth Queen’s Oath': {
    text: 'Five hundred pages of two people who obviously like each other refusing to say so. Book two is already here.',
    moods: ['romantic', 'adventurous', 'dark'], pace: 'fast', drivenBy: 'story', visibility: 'everyone',
    warnings: [{ topic: 'violence', strength: 'moderate' }],
  },
  'A Room of One’s Own': {
    text: 'She invents a sister for Shakespeare and buries her at a bus stop. A hundred pages, and I underlined half of them.',
    moods: ['inspiring', 'reflective'], pace: 'medium', visibility: 'everyone',
    warnings: [{ topic: 'sexism', strength: 'moderate' }],
  },
  'Anna Karenina': {
    text: 'A whole summer. I expected to cry over Anna and cried over a man mowing a field.',
    moods: ['emotional', 'reflective', 'sad'], pace: 'slow', drivenBy: 'characters', visibility: 'everyone',
    warnings: [{ topic: 'suicide', strength: 'heavy' }],
  },
  'Kees de jongen': {
    text: 'Niemand loopt ooit nog gewoon over straat na de zwembadpas. En dan dat einde.',
    moods: ['emotional', 'hopeful'], pace: 'medium', drivenBy: 'characters',
  },
  'To the Lighthouse': {
    text: 'The middle part is ten years in twenty pages, with people dying in brackets. I had to put it down and look at the wall.',
    moods: ['reflective', 'sad'], pace: 'slow', drivenBy: 'characters',
    warnings: [{ topic: 'death_grief', strength: 'moderate' }],
  },
  Frankenstein: {
    text: 'He makes a person and then runs upstairs to bed. Everything after that is his own fault.',
    moods: ['dark', 'sad'], pace: 'medium', drivenBy: 'characters',
    warnings: [{ topic: 'death_grief', strength: 'heavy' }],
  },
  'Kein Gebet für dich': {
    text: 'Not for me. He owns a nightclub, a private chapel and no personality.',
    moods: ['dark'], pace: 'fast', drivenBy: 'story',
    warnings: [{ topic: 'abuse', strength: 'heavy' }, { topic: 'violence', strength: 'heavy' }],
  },
  'Cyrano de Bergerac': {
    text: 'I read the last act aloud to the cat. The cat left. I was a mess.',
    moods: ['romantic', 'funny', 'sad'], pace: 'fast', drivenBy: 'characters', visibility: 'everyone',
  },
  'Les Liaisons dangereuses': {
    text: 'Two monsters with the best prose of the century. The letter written on somebody’s back!',
    moods: ['dark', 'tense'], pace: 'medium', drivenBy: 'characters',
    warnings: [{ topic: 'sexual_violence', strength: 'heavy' }],
  },
  'The Yellow Wallpaper': {
    text: 'Forty pages. I’ve looked at my own wallpaper differently ever since.',
    moods: ['dark', 'tense'], pace: 'fast', drivenBy: 'characters',
    warnings: [{ topic: 'mental_distress', strength: 'heavy' }],
  },
  'Die Welt von Gestern': {
    text: 'Listened to it on the way to work, and twice I stayed in the car park until the chapter was over.',
    moods: ['sad', 'informative', 'reflective'], pace: 'medium', visibility: 'everyone',
    warnings: [{ topic: 'war', strength: 'heavy' }],
  },
  'The Hound of the Baskervilles': {
    text: 'Watson does all the work, alone on a moor, and gets one compliment. Best read with two friends who shout at him.',
    moods: ['mysterious', 'tense', 'adventurous'], pace: 'fast', drivenBy: 'story',
    warnings: [{ topic: 'animal_harm', strength: 'light' }],
  },
  'A Room with a View': {
    text: 'The club’s first book and a lucky one. Mr Emerson deserves a whole novel to himself.',
    moods: ['romantic', 'funny', 'hopeful'], pace: 'medium', drivenBy: 'characters',
  },
  South: {
    text: 'The ship is gone by the middle and then it really begins. Everybody lives. I say so because I needed to know.',
    moods: ['adventurous', 'tense', 'informative'], pace: 'medium', spoiler: true,
    warnings: [{ topic: 'animal_harm', strength: 'heavy' }],
  },
}
