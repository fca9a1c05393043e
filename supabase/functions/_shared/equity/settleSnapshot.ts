import { localToday } from '#lib/day.ts'
import { equityDefaults } from '#lib/equity/equityDefaults.ts'
import { snapshotLabel } from '#lib/equity/snapshot.ts'
import { readBoolean, readObject, readText } from '#lib/read.ts'
import type { Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'

const usual = equityDefaults.snapshots

interface Snapshot {
  /** What happened: "Series A closed". */
  label: string
  trigger_type: string
}

/** The snapshot that follows a change, as the company's settings want it, or none. */
export async function settleSnapshot<T extends Snapshot>(
  snapshot: T,
  db: Client,
  companyId: string,
): Promise<(T & { id: string }) | undefined> {
  const data = dataOf(
    await db
      .from('sharewick_settings')
      .select('settings')
      .eq('company_id', companyId)
      .maybeSingle(),
  )
  const wanted = readObject(readObject(data?.settings).snapshots)
  const isWanted =
    snapshot.trigger_type === 'grant_exercise'
      ? readBoolean(wanted.autoOnGrantExercise, usual.autoOnGrantExercise)
      : readBoolean(wanted.autoOnRoundClose, usual.autoOnRoundClose)
  if (!isWanted) return undefined
  const format = readText(wanted.labelFormat, usual.labelFormat)
  const label = snapshotLabel(format, snapshot.label, localToday())
  return { ...snapshot, id: crypto.randomUUID(), label }
}
