import { getTableColumns, getTableName, is, Table } from 'drizzle-orm'
import type { Rule } from 'eslint'
import * as schema from '../../server/db/schema/index.ts'

const tables = new Map<string, Set<string>>(Object.values(schema).filter(value => is(value, Table)).map(table =>
  [getTableName(table), new Set(Object.values(getTableColumns(table)).map(column => column.name))]))
tables.set('applied_scripts', new Set(['name', 'hash'])) // Created by the migrations themselves.
const anyColumn = new Set([...tables.values()].flatMap(columns => [...columns]))

const withoutTexts = (sql: string) => sql.replace(/'[^']*'|"[^"]*"/g, match => ' '.repeat(match.length))
const qualified = /\b([a-z]\w*)\.([a-z]\w*)/g
// Only names with an underscore: "rank" may also be an SQL keyword, but "read_at" must be a column.
const alone = /(?<![.\w])[a-z][a-z0-9]*_\w+\b(?!\s*[(.])/g

/** Matches aliases that a query defines: "... as name", "(select ...) name", "name as (select ...)". */
const making = [/\bas (\w+)/g, /\) (\w+)/g, /\b(\w+) as (?:materialized )?\(/g, /\b(\w+) text\b/g]

/**
 * Reports columns in sql`...` that don't exist. A name after a dot must be a column of that table. A name alone must be
 * a column of some table in the same file, or an alias that one of its queries defines.
 */
export const sqlNames: Rule.RuleModule = {
  create(context) {
    const texts: { sql: string, start: number }[] = []
    return {
      'TaggedTemplateExpression[tag.name="sql"] TemplateElement'(node: Rule.Node & { value: { raw: string } }) {
        texts.push({ sql: withoutTexts(node.value.raw), start: (node.range?.[0] ?? 0) + 1 })
      },
      'Program:exit'() {
        const made = new Set(texts.flatMap(({ sql }) =>
          making.flatMap(form => [...sql.matchAll(form)].map(match => match[1]))))
        const words = new Set(texts.flatMap(({ sql }) => sql.match(/\w+/g) ?? []))
        const columns = new Set([...tables].flatMap(([table, names]) => words.has(table) ? [...names] : []))
        const isKnown = (name = '') => columns.has(name) || tables.has(name) || made.has(name)
        const place = (index: number) => context.sourceCode.getLocFromIndex(index)
        for (const { sql, start } of texts) {
          const wrong = [
            ...[...sql.matchAll(qualified)].filter(([, table = '', name = '']) =>
              !(tables.get(table) ?? anyColumn).has(name) && (tables.has(table) || !made.has(name))),
            ...[...sql.matchAll(alone)].filter(([name]) => !isKnown(name)),
          ]
          for (const { 0: name, index } of wrong) {
            const at = start + index
            context.report({ loc: { start: place(at), end: place(at + name.length) }, message: `The schema has no ${name}.` })
          }
        }
      },
    }
  },
}
