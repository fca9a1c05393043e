import { callDatabase } from '#core/data/functions.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { utcToday } from '#lib/day.ts'
import { isObject, type JsonObject, readList, readObject } from '#lib/read.ts'
import type { EquityCompany } from '../../records/companies.ts'
import { companyFileName } from './shareholderExports.ts'

const schema = 'sharewick.full-export.v1'

/** What a backup counts in its preview, in the order of the file. */
const counted = [
  'share_classes',
  'shareholders',
  'funding_rounds',
  'option_grants',
  'warrants',
] as const

export type FullExport = JsonObject & { schema: typeof schema }

/** The company's records as one object. What stands after the warrants came later. */
export function buildFullExport(records: JsonObject, exportedAt = new Date()): FullExport {
  const { company, ...lists } = records
  return {
    schema,
    exported_at: exportedAt.toISOString(),
    company,
    ...Object.fromEntries(counted.map((member) => [member, readList(records[member])])),
    ...Object.fromEntries(Object.entries(lists).filter(([member]) => !isCounted(member))),
  }
}

const isCounted = (member: string) => (counted as readonly string[]).includes(member)

/** Everything as it is at this moment, read at once. */
export async function downloadFullExport(company: EquityCompany): Promise<void> {
  const records = await callDatabase('sharewick_read_backup', { p_company_id: company.id })
  const text = JSON.stringify(buildFullExport(readObject(records)), null, 2)
  const name = companyFileName(company, `full_export_${utcToday()}.json`)
  saveTextFile(name, text, 'application/json')
  toast.success('JSON export downloaded')
}

export type ParsedExport =
  | { ok: true; payload: FullExport; counts: Record<(typeof counted)[number], number> }
  | { ok: false; error: string }

export function parseFullExport(text: string): ParsedExport {
  let payload: unknown
  try {
    payload = JSON.parse(text)
  } catch (error) {
    return { ok: false, error: `Invalid JSON file: ${(error as Error).message}` }
  }
  if (typeof payload !== 'object' || payload === null) {
    return { ok: false, error: 'Invalid JSON file: expected an object payload' }
  }
  const found = isObject(payload) ? payload.schema : undefined
  if (found !== schema) {
    const error = `Unsupported schema: expected "${schema}", got "${found ?? 'unknown'}"`
    return { ok: false, error }
  }
  const counts = Object.fromEntries(
    counted.map((member) => [member, readList((payload as JsonObject)[member]).length]),
  ) as Record<(typeof counted)[number], number>
  return { ok: true, payload: payload as FullExport, counts }
}
