import { getTableColumns, getTableName, is, Table } from 'drizzle-orm'
import type { Rule } from 'eslint'
import * as schema from '../../server/db/schema/index.ts'

const tables = new Map<string, Set<string>>(Object.values(schema).filter(value => is(value, Table)).map(table =>
  [getTableName(table), new Set(Object.values(getTableColumns(table)).map(column => column.name))]))
tables.set('applied_scripts', new Set(['name', 'hash'])) // The migrations' own.
const anyColumn = new Set([...tables.values()].flatMap(columns => [...columns]))

const withoutTexts = (sql: string) => sql.replace(/'[^']*'|"[^"]*"/g, match => ' '.repeat(match.length))
const qualified = /\b([a-z]\w*)\.([a-z]\w*)/g
// Only words of several parts: "rank" may be a column or SQL's own word, "read_at" is a column or a mistake.
const alone = /(?<![.\w])[a-z][a-z0-9]*_\w+\b(?!\s*[(.])/g

/** Where queries name something of their own: "... as name", "(select ...) name", "name as (select ...)". */
const making = [/\bas (\w+)/g, /\) (\w+)/g, /\b(\w+) as (?:materialized )?\(/g, /\b(\w+) text\b/g]

/**
 * A column that an sql`...` names exists: in the table before its dot, and one that stands alone in a table that the
 * same file names, unless its queries make it themselves.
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
