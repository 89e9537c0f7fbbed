import pg from 'pg'
import { readConfig, type Config } from '../../server/config.ts'
import { lockFolder } from '../../server/db/folderLock.ts'
import { explainStartError } from '../../server/startError.ts'
import { loadSettingsFile } from '../settingsFile.mjs'

/** Returns the file name from the command line, if there is one. `--help` and `-h` print the usage instead. */
export function readFileArgument(usage: string): string | undefined {
  const args = process.argv.slice(2)
  if (args.includes('--help') || args.includes('-h')) {
    console.log(usage)
    process.exit(0)
  }
  const unknownOption = args.find(argument => argument.startsWith('-'))
  if (unknownOption) exitWithError(`Unknown option ${unknownOption}. ${usage}`)
  return args[0]
}

/** Runs a command that needs Ruvo's data for itself. Errors are printed on one line. */
export async function runDataCommand(command: (config: Config) => Promise<void>) {
  loadSettingsFile()
  let config: Config | undefined
  try {
    config = readConfig(process.env)
    if (!config.databaseUrl && !await lockFolder(config.dataDir)) {
      exitWithError(`Ruvo is running on the folder ${config.dataDir}. Stop it first.`)
    }
    await command(config)
  } catch (error) {
    exitWithError(await explainStartError(error, config))
  }
}

/** Names the folder, or the PostgreSQL database and its host, but never its password. */
export function describeDataLocation({ databaseUrl, dataDir }: Config): string {
  if (!databaseUrl) return `the folder ${dataDir}`
  // The client also knows the defaults of what the URL leaves out.
  const { database, host } = new pg.Client({ connectionString: databaseUrl })
  return `the database ${database} at ${host}`
}

export function exitWithError(line: string): never {
  console.error(line)
  process.exit(1)
}
