import { callDatabase } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { localToday } from '#lib/day.ts'
import { readObject, readText } from '#lib/read.ts'
import { changeDocuments } from '../trade/documents.ts'

/** Makes a draft invoice of a project's approved hours, each of which is billed once. Gives the invoice's id. */
export async function billTime(
  projectId: string,
  entryIds: readonly string[],
  by: 'task' | 'person' | 'work',
): Promise<string> {
  const invoice = await changeDocuments(
    () =>
      callDatabase('ledgra_bill_time', {
        p_project_id: projectId,
        p_entry_ids: [...entryIds],
        p_by: by,
        p_date: localToday(),
      }),
    'Invoice created',
  ).finally(() => refreshTables(['ledgra_time_entries']))
  return readText(readObject(invoice).id, '')
}
