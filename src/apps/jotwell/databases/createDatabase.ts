import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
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
    const database = dataOf(
      await supabase.from('databases').insert({ page_id: pageId, name }).select().single(),
    ) as DatabaseRecord
    const database_id = database.id
    const options = starterOptions()
    const property = { database_id, is_title: false, options: {} }
    dataOf(
      await supabase.from('database_properties').insert([
        { ...property, name: 'Name', type: 'title', is_title: true, position: 0 },
        { ...property, name: 'Tags', type: 'select', position: 1, options: { options } },
        { ...property, name: 'Date', type: 'date', position: 2 },
      ]),
    )
    const { error } = await supabase
      .from('database_rows')
      .insert([0, 1, 2].map((position) => ({ database_id, position })))
    if (error) console.error('Failed to seed default rows:', error)
    return database
  } catch (error) {
    console.error('Failed to create database:', error)
    toast.error('Failed to create database')
    return null
  }
}
