import type { Config } from './config'
import type { Db } from './db'
import type { EventStreams } from './live'
import type { Mailer } from './mail'

/** The services that every route and scheduled job can use. For the time, use `clock.ts`. */
export interface Services {
  db: Db
  config: Config
  mail: Mailer
  eventStreams: EventStreams
}
