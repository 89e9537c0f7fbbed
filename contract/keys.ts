// Keys that client and server share, in their canonical order.

export const locales = ['en', 'nl', 'de', 'fr', 'es', 'pt', 'pl'] as const
/**
 * The union comes from the array, so a language added there also becomes one that `deviceLocale`
 * can return.
 */
export type Locale = typeof locales[number]

/**
 * `paused` is the only status without a shelf of its own. `tabOf` puts such books with `reading`.
 */
export const statuses = ['tbr', 'reading', 'read', 'paused', 'dnf'] as const
export type Status = typeof statuses[number]

/** The built-in shelves. */
export const tabs = ['read', 'reading', 'tbr', 'dnf'] as const
/**
 * `tabOf` returns every status except `paused` unchanged, so a new status without a tab of the
 * same name fails the type check there.
 */
export type Tab = typeof tabs[number]

/** Returns the built-in shelf for books with a status. */
export const tabOf = (status: Status): Tab => status === 'paused' ? 'reading' : status

export const formats = ['paper', 'ebook', 'audio'] as const
export type Format = typeof formats[number]

/**
 * `other` is left out on purpose: it exists only in `MainGenre`, so a reader's favourite genres,
 * typed as `Genre[]`, can't contain it.
 */
export const genres = [
  'romance', 'romantasy', 'dark_romance', 'fantasy', 'cozy_fantasy', 'young_adult', 'new_adult', 'thriller', 'crime',
  'horror', 'scifi', 'historical', 'classics', 'literary', 'feelgood', 'nonfiction', 'biography', 'poetry',
  'graphic_novel',
] as const
export type Genre = typeof genres[number]
/** In statistics, books without a genre count as `other`. */
export type MainGenre = Genre | 'other'

export const moods = [
  'adventurous', 'dark', 'emotional', 'funny', 'hopeful', 'inspiring', 'informative', 'lighthearted', 'mysterious',
  'relaxing', 'reflective', 'romantic', 'tense', 'sad',
] as const
export type Mood = typeof moods[number]

export const paces = ['slow', 'medium', 'fast'] as const
export type Pace = typeof paces[number]

export const drivers = ['story', 'characters', 'both'] as const
export type DrivenBy = typeof drivers[number]

export const warningTopics = [
  'sexism', 'illness', 'death_grief', 'mental_distress', 'violence', 'sexual_violence', 'abuse', 'self_harm', 'suicide',
  'addiction', 'racism', 'homophobia', 'animal_harm', 'war',
] as const
export type WarningTopic = typeof warningTopics[number]

export const warningStrengths = ['light', 'moderate', 'heavy'] as const
export type WarningStrength = typeof warningStrengths[number]

export const warningDisplays = ['always', 'tap', 'never'] as const
export type WarningDisplay = typeof warningDisplays[number]

/** From the most public to the most private. */
export const visibilities = ['everyone', 'friends', 'private'] as const
export type Visibility = typeof visibilities[number]

/** The ten skins of the bookcase. Themes and stamp styles have the same names. */
export const skins = [
  'basis', 'roman', 'dark', 'romantasy', 'fantasy', 'ya', 'cozy', 'thriller', 'horror', 'scifi',
] as const
export type Skin = typeof skins[number]

/**
 * These four names also occur in `stampDesigns`, so a `Season` can be used directly as a
 * `StampDesign`.
 */
export const seasons = ['winter', 'spring', 'summer', 'autumn'] as const
export type Season = typeof seasons[number]

/**
 * The names aren't all those of the skins: the skin `roman` stands beside the design `romance`. A
 * `StampStyle` therefore can't be assigned to a `StampDesign` without a mapping.
 */
export const stampDesigns = [
  'winter', 'spring', 'summer', 'autumn', 'basis', 'romance', 'dark', 'romantasy', 'fantasy', 'ya', 'cozy', 'thriller',
  'horror', 'scifi', 'freeze',
] as const
export type StampDesign = typeof stampDesigns[number]

/**
 * Eleven values: `season` and the ten skins. A new skin becomes a stamp style by itself, and
 * `skins` must be declared above because the spread runs when the module loads.
 */
export const stampStyles = ['season', ...skins] as const
export type StampStyle = typeof stampStyles[number]

/**
 * Only `stamp` and `freeze` come with a design. For `none` and `future`, the `kind` of a
 * `DayStamp` is null.
 */
export const dayStates = ['stamp', 'freeze', 'none', 'future'] as const
export type DayState = typeof dayStates[number]

/**
 * Decides the unit of the streak in `StreakStatus` and `ChallengeOverview`, whereas `TodayStatus`
 * counts days for both kinds.
 */
export const streakKinds = ['daily', 'weekly'] as const
export type StreakKind = typeof streakKinds[number]

export const thresholds = ['page', 'min10', 'min20', 'goal'] as const
export type Threshold = typeof thresholds[number]

export const homeBlockKeys = ['continue', 'goals', 'stamps', 'recap', 'buddy', 'readalong', 'date'] as const
export type HomeBlockKey = typeof homeBlockKeys[number]

/**
 * `system` is an explicit choice. A setting of null means light, so the two must not be treated as
 * the same.
 */
export const appearances = ['dark', 'light', 'system'] as const
export type Appearance = typeof appearances[number]

export const relations = ['none', 'requestSent', 'requestReceived', 'friend', 'self'] as const
export type Relation = typeof relations[number]

export const reasonKinds = ['genre', 'because_read', 'like_tbr', 'readers_like_you', 'season'] as const
export type ReasonKind = typeof reasonKinds[number]

/**
 * A separate list from `moods`. `tense`, `romantic` and `mysterious` are in both, but `cozy`,
 * `tearjerker` and `light` are not, so a `DiscoverMood` can't stand in for a `Mood`.
 */
export const discoverMoods = ['cozy', 'tense', 'tearjerker', 'romantic', 'mysterious', 'light'] as const
export type DiscoverMood = typeof discoverMoods[number]

export const dismissKinds = ['not_for_me', 'less_like_this'] as const
export type DismissKind = typeof dismissKinds[number]

export const coverReportReasons = ['wrong_book', 'wrong_edition', 'low_quality', 'other'] as const
export type CoverReportReason = typeof coverReportReasons[number]

export const coverChoices = ['plain', 'work', 'photo', 'edition'] as const
export type CoverChoiceKind = typeof coverChoices[number]

/**
 * Numbers, not strings, so a width read from a URL has to be converted and checked against this
 * list before it is a `CoverWidth`. Each width is twice the one before.
 */
export const coverWidths = [96, 192, 384] as const
export type CoverWidth = typeof coverWidths[number]

export const importSources = ['goodreads', 'storygraph'] as const
export type ImportSource = typeof importSources[number]

export const feedbackKinds = ['bug', 'idea'] as const
export type FeedbackKind = typeof feedbackKinds[number]

export const exportSets = ['books', 'sessions', 'reviews', 'stamps'] as const
export type ExportSet = typeof exportSets[number]

/**
 * Each name is also a boolean field of `NotificationPrefs`, so a switch can index that record
 * directly. Renaming one here means renaming the field too. The time fields are not switches.
 */
export const notificationSwitches = [
  'reminderEnabled', 'streakRisk', 'buddyClub', 'friendRequests', 'achievements', 'authorReleases',
] as const
export type NotificationSwitch = typeof notificationSwitches[number]

/**
 * `manual` is the order that the `position` of a `UserBook` describes.
 */
export const shelfSorts = ['date', 'alpha', 'stars', 'genre', 'color', 'manual'] as const
export type ShelfSort = typeof shelfSorts[number]

export const caseOrders = ['newest', 'oldest'] as const
export type CaseOrder = typeof caseOrders[number]

export const shelfDisplays = ['spines', 'covers'] as const
export type ShelfDisplay = typeof shelfDisplays[number]

export const challengeKinds = ['count', 'abc', 'color', 'genre', 'bingo'] as const
export type ChallengeKind = typeof challengeKinds[number]

/**
 * Applies to challenges of the kind `bingo`. Other kinds have a null template in their summary.
 */
export const bingoTemplates = ['season', 'classic', 'custom'] as const
export type BingoTemplate = typeof bingoTemplates[number]

export const challengeStatuses = ['active', 'completed', 'archived'] as const
export type ChallengeStatus = typeof challengeStatuses[number]

export const seasonTaskKeys = ['streak', 'start_tbr', 'books', 'minutes', 'together'] as const
export type SeasonTaskKey = typeof seasonTaskKeys[number]

/** The ten slots of the colour challenge. */
export const colourSlots = [
  'red', 'orange', 'yellow', 'green', 'blue', 'purple', 'pink', 'brown', 'black', 'white',
] as const
export type CoverColour = typeof colourSlots[number]

/**
 * The `Record` type demands a value for each slot, so a colour added to `colourSlots` without a
 * hex code here fails the type check.
 */
export const colourHex: Record<CoverColour, string> = {
  red: '#B4213A', orange: '#E08A3C', yellow: '#E2C044', green: '#4E7A3A', blue: '#3B5BA5',
  purple: '#7C3D6C', pink: '#E59AB5', brown: '#8A5A2B', black: '#24141F', white: '#FFFFFF',
}

/** The twelve slots of the genre challenge. */
export const genreSlots = [
  'romance', 'fantasy', 'young_adult', 'thriller', 'crime', 'horror', 'scifi', 'historical', 'classics', 'literary',
  'nonfiction', 'biography',
] as const satisfies readonly Genre[]

/**
 * The 25 prompts of the classic card. `BingoPrompt` and the check on `seasonBingo` both derive
 * from this list, so a new prompt has to be added here first.
 */
export const classicBingo = [
  'pages_500', 'debut', 'friend_tip', 'library', 'animal_title', 'one_day', 'blue_cover', 'new_author', 'audiobook',
  'prize_winner', 'series', 'childhood', 'nonfiction', 'night', 'century', 'from_tbr', 'classic', 'fantasy', 'reread',
  'red_cover', 'season_title', 'cozy', 'short_book', 'ebook', 'translated',
] as const

/**
 * The same 25 prompts as `classicBingo` in another order. `satisfies` rejects a prompt that the
 * classic list lacks, but notices neither a missing nor a repeated one.
 */
export const seasonBingo = [
  'season_title', 'cozy', 'night', 'short_book', 'friend_tip', 'red_cover', 'reread', 'from_tbr', 'audiobook', 'series',
  'new_author', 'animal_title', 'fantasy', 'one_day', 'library', 'ebook', 'classic', 'blue_cover', 'nonfiction',
  'debut', 'childhood', 'pages_500', 'century', 'translated', 'prize_winner',
] as const satisfies readonly (typeof classicBingo[number])[]

/**
 * Covers the season card as well, since its prompts are all taken from `classicBingo`. `custom` is
 * in neither list.
 */
export type BingoPrompt = typeof classicBingo[number] | 'custom'
