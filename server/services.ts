import type { Config } from './config'
import type { Db } from './db'
import type { EventStreams } from './live'
import type { Mailer } from './mail'

/** What every call and every scheduled job may use. The time comes from `clock.ts`. */
export interface Services {
  db: Db
  config: Config
  mail: Mailer
  eventStreams: EventStreams
}
