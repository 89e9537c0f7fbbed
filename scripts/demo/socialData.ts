/*
 * Describes the social life of the demo as plain data, which society.ts turns into database rows.
 * Readers appear by user name and books by title. Both are looked up when the rows are made, and
 * an unknown one stops the run with an error. Dates are counted back from the day of the run, or
 * in weeks from its Monday, so the conversations stay recent. Invitations, joining times and
 * messages are calculated separately, so a change to one number can put them in the wrong order.
 */
import type { ReadKind } from '@contract/records'

// Friends, buddy reads and clubs of the demo readers, with their messages.

/** Topic 0 is the general conversation. The others are chapters, or weeks in a club. */
export type Message = [topic: number, who: string, daysAgo: number, time: string, text: string]

/**
 * Serves both buddy reads and the reads of a club. Start, pace and number of chapters decide when
 * members were invited and when a finished club read ended, so no date is written here. Nothing
 * checks the messages against these dates. For a read that has started, the invitation is at 18:00
 * two days before the first day, and conversations are meant to begin after it.
 */
export interface DemoSharedRead {
  /**
   * Stored as it is. What ties a read to a club is its place in `DemoClub.reads`, so the two must
   * agree.
   */
  kind: ReadKind
  /**
   * Must equal a title in the catalogue, letter for letter.
   */
  title: string
  /**
   * Divided by the weekly pace and rounded up, this gives the length in weeks: 38 chapters at 6 a
   * week take 7.
   */
  chapters: number
  /**
   * Must be above zero, because the schedule divides by it.
   */
  chaptersPerWeek: number
  /** Weeks from this Monday to the first day; 1 is next Monday. */
  startsInWeeks: number
  /** User names. The first reader invited the others. */
  joined: string[]
  /**
   * User names of readers who haven't answered yet. They get no marks for seen messages, but they
   * can still be authors, as sophie is in The Enchanted April.
   */
  invited?: string[]
  /**
   * Can be in any order, since messages are sorted by time before they are stored. Without a
   * conversation, neither messages nor marks are added.
   */
  conversation?: Message[]
}

/**
 * The four reads are at different stages: one is running, one finished its schedule long ago, and
 * two start next Monday and still wait for an answer. Messages from yesterday stay unseen for all
 * members, so Jane Eyre has something new in topics 0, 15 and 18.
 */
export const buddyReads: DemoSharedRead[] = [
  {
    kind: 'buddy', title: 'Jane Eyre', chapters: 38, chaptersPerWeek: 6, startsInWeeks: -2, joined: ['demo', 'sophie'],
    conversation: [
      [0, 'demo', 15, '20:12', 'Thirty-eight chapters, six a week. Tea is on you.'],
      [0, 'sophie', 15, '20:15', 'Deal. I’ve never read it. I know there’s something in the attic, everybody knows that, please pretend I don’t.'],
      [0, 'demo', 15, '20:16', 'What attic?'],
      [1, 'sophie', 13, '21:40', 'Ten years old, hiding behind a curtain with a book about birds. I feel seen.'],
      [1, 'demo', 13, '21:52', 'And then he throws the book at her. The BOOK.'],
      [2, 'demo', 12, '22:05', 'I’d forgotten how frightening the red room is.'],
      [4, 'sophie', 11, '20:30', '“I must keep in good health, and not die.” Jane, you’re ten!'],
      [4, 'demo', 10, '21:14', 'The best answer ever given to a clergyman.'],
      [5, 'sophie', 10, '21:20', 'I will never complain about canteen porridge again.'],
      [6, 'demo', 9, '20:48', 'Helen Burns is too good for this school.'],
      [9, 'sophie', 7, '22:31', 'I’m not ready to talk about this chapter.'],
      [9, 'demo', 6, '21:03', 'Nobody is. I’ll put the kettle on.'],
      [11, 'demo', 5, '19:55', 'Mrs Fairfax shows the house like an estate agent with something to hide.'],
      [11, 'sophie', 5, '20:01', 'A laugh on the third floor, and everybody says it’s the sewing. Sure.'],
      [12, 'sophie', 4, '21:10', 'He falls off his horse and it’s her fault.'],
      [14, 'demo', 2, '21:36', '“Do you think me handsome?” “No, sir.” I cheered.'],
      [14, 'sophie', 2, '21:41', 'I read that bit aloud to my sister. She has started the book too.'],
      [15, 'sophie', 1, '20:22', 'Bed on fire, jug of water, and then he holds her hand for a page. I’m fine. Are you there yet?'],
      [18, 'sophie', 1, '22:47', 'Charades. CHARADES, Mara.'],
      [0, 'sophie', 1, '22:49', 'Hurry up, I need you in chapter 18.'],
    ],
  },
  {
    kind: 'buddy', title: 'The Hound of the Baskervilles', chapters: 15, chaptersPerWeek: 5, startsInWeeks: -13,
    joined: ['jonas', 'demo', 'tomek'],
    conversation: [
      [0, 'jonas', 93, '19:02', 'One moor, three readers. I’ll do the voice of Holmes, I have been practising since I was nine.'],
      [0, 'tomek', 93, '19:20', 'Then I’m the fog.'],
      [0, 'demo', 93, '19:41', 'I’m the dog, obviously.'],
      [1, 'jonas', 84, '22:10', 'Watson reads a whole life out of a walking stick, and nearly all of it is wrong.'],
      [2, 'tomek', 83, '23:05', '“They were the footprints of a gigantic hound!” That’s how you end a chapter.'],
      [4, 'demo', 80, '20:33', 'Who steals ONE boot?'],
      [5, 'jonas', 79, '22:15', 'Somebody who gives it back and takes another. Think about it.'],
      [6, 'demo', 78, '21:48', 'An escaped convict, a moor, and somebody sobbing at night. Lovely house, four stars.'],
      [9, 'tomek', 74, '22:50', 'I was sure it was the butler. I’d like that removed from the record.'],
      [11, 'demo', 72, '21:17', '“It is a lovely evening, my dear Watson.” I screamed.'],
      [14, 'tomek', 70, '23:41', 'I’ve read a lot of monsters. This one got me, at twenty to midnight with one lamp on.'],
      [15, 'jonas', 68, '22:20', 'Explained to the last boot. That’s service.'],
      [0, 'demo', 67, '21:30', 'All three home from the moor! Who picks the next one?'],
      [0, 'tomek', 66, '18:12', 'Something with a spaceship.'],
      [0, 'jonas', 66, '18:15', 'A murder on a spaceship.'],
    ],
  },
  {
    kind: 'buddy', title: 'Os Maias', chapters: 18, chaptersPerWeek: 3, startsInWeeks: 1, joined: ['ines'], invited: ['demo'],
    conversation: [[0, 'ines', 1, '13:05', 'Mara, está na tua pilha há três anos. É agora.']],
  },
  {
    kind: 'buddy', title: 'The Time Machine', chapters: 12, chaptersPerWeek: 6, startsInWeeks: 1, joined: ['sophie'],
    invited: ['newcomer'],
    conversation: [[0, 'sophie', 1, '17:40', 'Twelve short chapters, a good one to start with. Are you in, Finn?']],
  },
]

/**
 * Members of the club and of its reads are listed separately, so a reader can belong to the club
 * and still skip a book. The owner has invited everybody else to the club, while in a read it is
 * the first reader in `joined`.
 */
export interface DemoClub {
  name: string
  visibility: 'public' | 'private'
  /**
   * The founding is at 19:00 on that day, and members join nine minutes apart, so the fourth
   * arrives at 19:27. The conversation of The Slow Chapter starts just after that, at 19:30.
   */
  foundedDaysAgo: number
  /** User names, the owner first. */
  members: string[]
  /**
   * Their invitations are nine days old, or as old as the club if that is younger.
   */
  invited?: string[]
  /** The last one is for the current book. */
  reads: DemoSharedRead[]
  /** Books to choose from, and the index of the title that each reader voted for. */
  poll?: { daysAgo: number, titles: string[], votes: Record<string, number> }
}

/**
 * A Room with a View is stored as ended, because another read follows it, and The Enchanted April
 * is current. In the poll, ines and sophie chose index 0, The Age of Innocence, and daan chose
 * index 1, Effi Briest. Night Train has a single read, which is therefore its current one, and no
 * poll.
 */
export const clubs: DemoClub[] = [
  {
    name: 'The Slow Chapter', visibility: 'public', foundedDaysAgo: 62, members: ['demo', 'ines', 'sophie', 'daan'],
    invited: ['jonas'],
    reads: [
      {
        kind: 'club', title: 'A Room with a View', chapters: 27, chaptersPerWeek: 7, startsInWeeks: -8,
        joined: ['demo', 'ines', 'sophie', 'daan'],
        conversation: [
          [0, 'demo', 62, '19:30', 'Welcome! The rules: seven chapters a week, no hurry, and whoever hates the book says so.'],
          [0, 'sophie', 62, '19:52', 'And there is cake when we finish. I read that somewhere in the rules.'],
          [1, 'ines', 48, '17:45', 'Promised a view, given a courtyard. Every holiday of my life.'],
          [1, 'demo', 47, '18:03', 'Mr Emerson offering to swap rooms and everybody being horrified by it!'],
          [2, 'daan', 43, '21:11', 'Dat veld met viooltjes. Nou ja.'],
          [3, 'sophie', 38, '18:25', 'Cecil. CECIL.'],
          [3, 'ines', 38, '18:31', 'He reads aloud while people play tennis. That tells you everything.'],
          [4, 'demo', 32, '20:02', 'I wanted Mr Emerson to give that speech to me, personally.'],
          [0, 'sophie', 30, '20:15', 'Five stars, and I bring the cake.'],
        ],
      },
      {
        kind: 'club', title: 'The Enchanted April', chapters: 28, chaptersPerWeek: 7, startsInWeeks: -1, joined: ['demo', 'ines', 'daan'],
        invited: ['sophie', 'jonas'],
        conversation: [
          [0, 'demo', 12, '19:08', 'Book two! Best read next to a radiator.'],
          [0, 'ines', 12, '19:40', 'Wistaria and sunshine. It has rained here for nine days.'],
          [0, 'sophie', 11, '18:22', 'I’m up to my ears in Jane Eyre. Save me a chair in the garden?'],
          [1, 'ines', 5, '17:50', 'Two women who have never spoken see the same advertisement and rent a castle. Why have I never done that?'],
          [1, 'demo', 3, '18:14', 'Because somebody would want to see the accounts.'],
          [1, 'daan', 1, '17:31', 'Mrs Fisher is mijn favoriet. Niet doorvertellen.'],
          [2, 'ines', 1, '18:02', 'Lottie has started to invite everybody. I would like to be invited too.'],
        ],
      },
    ],
    poll: {
      daysAgo: 2, titles: ['The Age of Innocence', 'Effi Briest', 'Kokoro'], votes: { ines: 0, sophie: 0, daan: 1 },
    },
  },
  {
    name: 'Night Train', visibility: 'private', foundedDaysAgo: 12, members: ['jonas', 'collector'], invited: ['demo', 'tomek'],
    reads: [{
      kind: 'club', title: 'Tod in Strandkorb 14', chapters: 31, chaptersPerWeek: 8, startsInWeeks: -1, joined: ['jonas'],
      invited: ['collector', 'demo', 'tomek'],
      conversation: [[0, 'jonas', 6, '22:40', 'One body, one beach chair, one chapter before every stop. All aboard.']],
    }],
  },
]

/**
 * Each pair is listed once, in either order, because `addFriends` stores both directions: these 13
 * pairs become 26 rows. Adding a pair again the other way round would produce the same two rows
 * twice. Both ines and sophie became friends with daan 62 days ago, on the day The Slow Chapter
 * was founded.
 */
export const friendships: [one: string, other: string, sinceDaysAgo: number][] = [
  ['demo', 'sophie', 410], ['demo', 'ines', 396], ['demo', 'jonas', 388], ['demo', 'tomek', 290], ['demo', 'daan', 270],
  ['jonas', 'tomek', 280], ['ines', 'sophie', 350], ['ines', 'daan', 62], ['sophie', 'daan', 62],
  ['newcomer', 'sophie', 3], ['collector', 'jonas', 190], ['collector', 'sophie', 160], ['collector', 'tomek', 120],
]

/**
 * Unlike in `friendships`, the order matters here: the first reader has asked the second. A pair
 * belongs in only one of the two lists, since a request is still waiting for its answer.
 */
export const friendRequests: [from: string, to: string, daysAgo: number][] = [['newcomer', 'demo', 1], ['jonas', 'newcomer', 2]]

interface Recommendation {
  from: string
  to: string
  title: string
  /**
   * A dismissal is dated three days later, so a dismissed recommendation needs more than three
   * here to be dismissed on an earlier day.
   */
  daysAgo: number
  text: string
  /**
   * Counts as false when it is left out.
   */
  suggestsBuddyRead?: boolean
  /**
   * When it is left out, the recommendation is still open and has no date of dismissal.
   */
  isDismissed?: boolean
}

/**
 * Sender and receiver are friends in each case, and their friendship is older than the
 * recommendation. The reader demo has two open ones, from tomek and jonas, and two that were
 * dismissed long ago.
 */
export const recommendations: Recommendation[] = [
  { from: 'tomek', to: 'demo', title: 'Solaris', daysAgo: 2, text: 'You read Polish. You have no excuse.' },
  {
    from: 'jonas', to: 'demo', title: 'The Name of the Rose', daysAgo: 5, suggestsBuddyRead: true,
    text: 'Monks, poison and a library. It has your name on it.',
  },
  { from: 'sophie', to: 'newcomer', title: 'A Man Called Ove', daysAgo: 1, text: 'For a Sunday with nothing in it.' },
  { from: 'demo', to: 'jonas', title: 'Moby-Dick', daysAgo: 120, text: 'It’s funny! Trust me until page 60.', isDismissed: true },
  { from: 'demo', to: 'tomek', title: 'Dracula', daysAgo: 190, text: 'Start with the captain’s log if you must.', isDismissed: true },
  { from: 'sophie', to: 'demo', title: 'The Secret Garden', daysAgo: 260, text: 'You lend it to me, I make you read it.', isDismissed: true },
  { from: 'jonas', to: 'demo', title: 'The Moonstone', daysAgo: 230, text: 'The first and still the best.', isDismissed: true },
]
