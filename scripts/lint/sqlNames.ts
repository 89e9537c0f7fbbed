import { getTableColumns, getTableName, is, Table } from 'drizzle-orm'
import type { Rule } from 'eslint'
import * as schema from '../../server/db/schema/index.ts'

const columnsByTable = new Map<string, Set<string>>(Object.values(schema).filter(value => is(value, Table)).map(table =>
  [getTableName(table), new Set(Object.values(getTableColumns(table)).map(column => column.name))]))
columnsByTable.set('applied_scripts', new Set(['name', 'hash'])) // Created by the migrations themselves.
const allColumns = new Set([...columnsByTable.values()].flatMap(columns => [...columns]))

/** Replaces texts in quotes by spaces, so that all other words keep their position. */
const blankOutTexts = (sql: string) => sql.replace(/'[^']*'|"[^"]*"/g, match => ' '.repeat(match.length))

const qualifiedName = /\b([a-z]\w*)\.([a-z]\w*)/g
// Only names with an underscore: "rank" may also be an SQL keyword, but "read_at" must be a column.
const unqualifiedName = /(?<![.\w])[a-z][a-z0-9]*_\w+\b(?!\s*[(.])/g

/** Matches aliases that a query defines: "... as name", "(select ...) name", "name as (select ...)", "name text". */
const aliasDefinitions = [/\bas (\w+)/g, /\) (\w+)/g, /\b(\w+) as (?:materialized )?\(/g, /\b(\w+) text\b/g]

interface SqlText {
  sql: string
  positionInFile: number
}

/**
 * Reports columns in sql`...` that don't exist. A name after a dot must be a column of that table. A name alone must be
 * a column of some table in the same file, or an alias that one of its queries defines.
 */
export const sqlNames: Rule.RuleModule = {
  create(context) {
    const texts: SqlText[] = []
    return {
      'TaggedTemplateExpression[tag.name="sql"] TemplateElement'(node: Rule.Node & { value: { raw: string } }) {
        texts.push({ sql: blankOutTexts(node.value.raw), positionInFile: (node.range?.[0] ?? 0) + 1 })
      },
      'Program:exit'() {
        for (const { name, start } of findUnknownNames(texts)) {
          const { sourceCode } = context
          const loc = { start: sourceCode.getLocFromIndex(start), end: sourceCode.getLocFromIndex(start + name.length) }
          context.report({ loc, message: `The schema has no ${name}.` })
        }
      },
    }
  },
}

/** Returns unknown names with their positions in the file. */
function findUnknownNames(texts: SqlText[]): { name: string, start: number }[] {
  const definitions = texts.flatMap(({ sql }) => aliasDefinitions.flatMap(pattern => [...sql.matchAll(pattern)]))
  const aliases = new Set(definitions.map(([, alias = '']) => alias))
  const knownNames = new Set([...columnsByTable.keys(), ...columnsOfUsedTables(texts), ...aliases])
  return texts.flatMap(({ sql, positionInFile }) => {
    const unknownColumns = [...sql.matchAll(qualifiedName)]
      .filter(([, tableOrAlias = '', column = '']) => !isKnownColumn(tableOrAlias, column, aliases))
    const unknownNames = [...sql.matchAll(unqualifiedName)].filter(([name]) => !knownNames.has(name))
    return [...unknownColumns, ...unknownNames].map(({ 0: name, index }) => ({ name, start: positionInFile + index }))
  })
}

function isKnownColumn(tableOrAlias: string, column: string, aliases: Set<string>): boolean {
  const tableColumns = columnsByTable.get(tableOrAlias)
  if (tableColumns) return tableColumns.has(column)
  // An alias can stand for any table, or for a subquery whose columns have aliases, too.
  return aliases.has(column) || allColumns.has(column)
}

function columnsOfUsedTables(texts: SqlText[]): string[] {
  const words = new Set(texts.flatMap(({ sql }) => sql.match(/\w+/g) ?? []))
  return [...columnsByTable].flatMap(([table, columns]) => words.has(table) ? [...columns] : [])
}
