import { readConfig, type Config } from '../../server/config.ts'
import { lockFolder } from '../../server/db/folderLock.ts'
import { explainStartError } from '../../server/startError.ts'

/** Does something with Ruvo's data, where nobody else may use them meanwhile. What goes wrong is told in one line. */
export async function runDataCommand(work: (config: Config) => Promise<void>) {
  // Taken for a name, `--help` would be a file with all that readers have entered.
  const option = process.argv.slice(2).find(word => word.startsWith('-'))
  if (option) exitWithError(`There is no option ${option}. Only the name of a file may follow.`)
  let config: Config | undefined
  try {
    config = readConfig(process.env)
    if (!config.databaseUrl && !await lockFolder(config.dataDir)) {
      exitWithError(`Ruvo is running on the folder ${config.dataDir}. Stop it first.`)
    }
    await work(config)
  } catch (error) {
    exitWithError(await explainStartError(error, config))
  }
}

export function exitWithError(line: string): never {
  console.error(line)
  process.exit(1)
}
