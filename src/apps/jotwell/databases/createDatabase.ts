import { callDatabase } from '#core/data/functions.ts'
import { toast } from '#core/ui/toast.tsx'
import type { DatabaseRecord } from './tableRecords.ts'

const starters = [
  ['To Do', 'gray'],
  ['In Progress', 'blue'],
  ['Done', 'green'],
] as const

/** The choices that a new status column begins with. */
export const starterOptions = () =>
  starters.map(([name, color]) => ({ id: crypto.randomUUID(), name, color }))

/** Makes a table on a page, with a few columns and rows to begin with. */
export async function createDatabase(
  pageId: string,
  name = 'Untitled Database',
): Promise<DatabaseRecord | null> {
  try {
    const [database] = await callDatabase('add_database', {
      p_page_id: pageId,
      p_name: name,
      p_properties: [
        { name: 'Name', type: 'title' },
        { name: 'Tags', type: 'select', options: { options: starterOptions() } },
        { name: 'Date', type: 'date' },
      ],
      p_row_count: 3,
    })
    return database ?? null
  } catch (error) {
    console.error('Failed to create database:', error)
    toast.error('Failed to create database')
    return null
  }
}
