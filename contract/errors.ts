import type { Id } from './records/values'

/** All error codes with their HTTP status. The client has a text for each code. */
export const errorStatus = {
  unauthorized: 401, csrf: 403, blocked: 403, invalid_body: 400, not_found: 404, too_large: 413, rate_limited: 429,
  internal: 500,

  invalid_credentials: 401, too_many_attempts: 429, account_blocked: 403, wrong_password: 403, weak_password: 400,
  email_taken: 409, username_taken: 409, invalid_email: 400, invalid_username: 400, invalid_display_name: 400,
  bio_too_long: 400, invalid_instagram: 400, invalid_goodreads: 400, invalid_token: 400, invalid_time: 400,
  current_session: 409, invalid_image: 400, image_too_large: 413,

  provider_unavailable: 503, already_in_library: 409, already_reported: 409, invalid_isbn: 400, invalid_cover: 400,
  invalid_dates: 400, finished_in_future: 400, finished_needs_read: 400, text_too_long: 400, too_many_moods: 400,
  nothing_public: 409, import_running: 409,

  challenge_exists: 409, invalid_kind: 400, invalid_config: 400, invalid_slot: 400, invalid_year: 400,
  book_not_finished: 400, book_not_in_year: 400, invalid_goal: 400, invalid_streak_kind: 400,
  invalid_streak_threshold: 400,

  not_friends: 403, self_friend: 400, cannot_block_self: 400, not_owner: 403, topic_locked: 403, poll_closed: 409,
  not_finished: 409, invalid_topic: 404, invalid_message: 400, invalid_friends: 400, invalid_recipients: 400,
  invalid_members: 400, invalid_chapters: 400, invalid_pace: 400, invalid_name: 400, invalid_options: 400,
  too_long: 400, too_many: 400,
} as const

export type ErrorCode = keyof typeof errorStatus

export interface ErrorBody {
  code: ErrorCode
  /** The invalid field of the request, if it is known. */
  field?: string
}

/** Response of calls that create a record and return only its id. */
export interface Created {
  id: Id
}
