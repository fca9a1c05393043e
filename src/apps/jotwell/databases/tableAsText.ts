import { queryClient } from '#core/data/queries.ts'
import { cellRows } from '#core/live/cellRows.ts'
import { keptRows } from '#core/live/useKeptList.ts'
import { openCalculation } from '#lib/databases/calculation.ts'
import { cellOf, type LinkedTables, optionOf } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { readText } from '#lib/read.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'
import { type RowRecord, tableHead } from './tableRecords.ts'

async function readTable(id: string, userId: string) {
  const [head, rows] = await Promise.all([
    queryClient.fetchQuery(tableHead(id)),
    queryClient.fetchQuery(keptRows(cellRows, userId, id)),
  ])
  return { ...head, name: head.database?.name ?? '', rows }
}

const cell = (type: string, text: string): RichNode => ({
  type,
  content: [{ type: 'paragraph', ...(text && { content: [{ type: 'text', text }] }) }],
})

/** A table of records as a plain one, with what its columns work out. */
async function plainTable(id: string, userId: string): Promise<RichNode[]> {
  const { database, properties, rows } = await readTable(id, userId)
  if (!database) return []
  const relatedIds = properties
    .filter(({ type }) => type === 'relation')
    .map((property) => readText(optionOf(property, 'relatedDatabaseId'), ''))
  const linked: LinkedTables = new Map(
    await Promise.all(
      [...new Set(relatedIds.filter(Boolean))].map(
        async (other) => [other, await readTable(other, userId)] as const,
      ),
    ),
  )
  const shown = openCalculation<RowRecord>()({ properties, rows, vocabulary: 'notes', linked })
  const lines = shown
    .map((row) => properties.map((column) => cellText(column, cellOf(row, column.id), linked)))
    .filter((texts) => texts.some(Boolean))
  const line = (type: string, texts: readonly string[]): RichNode => ({
    type: 'tableRow',
    content: texts.map((text) => cell(type, text)),
  })
  const names = properties.map(({ name }) => name)
  return [
    {
      type: 'paragraph',
      content: [{ type: 'text', text: database.name, marks: [{ type: 'bold' }] }],
    },
    {
      type: 'table',
      content: [line('tableHeader', names), ...lines.map((texts) => line('tableCell', texts))],
    },
  ]
}

/** The same document with its tables of records as plain ones, for programs that don't know them. */
export async function withPlainTables(
  document: RichDocument,
  userId: string,
): Promise<RichDocument> {
  const ids = new Set<string>()
  walkDoc(document, ({ type, attrs }) => {
    if (type === 'inlineDatabase') ids.add(readText(attrs?.databaseId, ''))
  })
  ids.delete('')
  const tables = new Map(
    await Promise.all([...ids].map(async (id) => [id, await plainTable(id, userId)] as const)),
  )
  const replaced = (node: RichNode): RichNode[] => {
    if (node.type === 'inlineDatabase') return tables.get(String(node.attrs?.databaseId)) ?? []
    return [node.content ? { ...node, content: node.content.flatMap(replaced) } : node]
  }
  return ids.size > 0 ? replaced(document)[0]! : document
}
