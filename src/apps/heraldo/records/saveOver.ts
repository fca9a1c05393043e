import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { sameCell } from '#lib/databases/mergeCell.ts'
import { mergeSettings } from '#lib/marketing/mergeBlocks.ts'

/** Records that several people write at length, whose `updated_at` moves with each save alone. */
type Written =
  | 'heraldo_automations'
  | 'heraldo_campaigns'
  | 'heraldo_forms'
  | 'heraldo_landing_pages'
  | 'heraldo_reports'

/** Makes one of two people's settings, `opened` being what both began with. */
export type Merge = typeof mergeSettings
const theirsFirst: Merge = (opened, own, theirs) => mergeSettings(opened, theirs, own)

/**
 * Saves what somebody wrote over what stands there now, since colleagues may have saved theirs before. `changeOf` makes
 * one of both. Where it comes out differently for whoever goes first, both wrote in the same place, and whoever saves
 * decides.
 */
export async function saveOver<T extends Written>(
  table: T,
  id: string,
  changeOf: (now: Row<T>, merge: Merge) => RowChange<T>,
): Promise<Row<T>> {
  const rows = () => supabase.from(table as 'heraldo_campaigns')
  // Another save may come between reading and writing; then it is read again.
  for (let tries = 0; tries < 3; tries += 1) {
    const now = dataOf(await rows().select().eq('id', id).single()) as Row<T>
    const [own, theirs] = [changeOf(now, mergeSettings), changeOf(now, theirsFirst)]
    const change = (sameCell(own, theirs) ? own : await choose(own, theirs, now)) as typeof own
    const { updated_at } = now
    const saved = dataOf(
      await rows()
        .update(change as RowChange<'heraldo_campaigns'>)
        .match({ id, updated_at })
        .select(),
    )
    if (saved?.[0]) return saved[0] as Row<T>
  }
  throw new BackendError('refused', 'This wasn’t saved. You may not have the right to change it.')
}

/** Asks whose words stand where both wrote. Nothing that was typed is lost by leaving the question open. */
async function choose(own: object, theirs: object, now: object): Promise<object> {
  const written = new Map<string, unknown>(Object.entries({ ...now, ...theirs }))
  const texts = Object.entries(own).flatMap(([key, value]) => {
    const other = written.get(key)
    return typeof value === 'string' && typeof other === 'string' && value !== other
      ? `“${other.slice(0, 100)}” in place of your “${value.slice(0, 100)}”`
      : []
  })
  let takesTheirs = false
  const takesOwn = await confirm({
    title: 'A colleague changed the same meanwhile',
    description: `${texts.length ? `They saved ${texts.join(', and ')}.` : 'They chose something else there.'} Whatever else either of you wrote stays.`,
    confirmLabel: 'Keep mine',
    instead: {
      label: 'Keep theirs',
      run: () => {
        takesTheirs = true
      },
    },
  })
  if (takesOwn) return own
  if (takesTheirs) return theirs
  throw new BackendError('conflict', 'Not saved yet. What you wrote is still here.')
}
