import { type Row, supabase } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import type { Fields } from '#core/live/keptChange.ts'
import { keptTable } from '#core/live/keptTable.ts'
import type { KeptListKind } from '#core/live/listKind.ts'

/** In the order in which they are counted and drawn. */
export const segmentStatuses = [
  'untranslated',
  'draft',
  'translated',
  'confirmed',
  'locked',
] as const
export type SegmentStatus = (typeof segmentStatuses)[number]

export type Segment = Omit<Row<'versalo_segments'>, 'status'> & { status: SegmentStatus }

export const isDone = ({ status }: Pick<Segment, 'status'>): boolean =>
  status === 'confirmed' || status === 'locked'

const columns = [
  'id',
  'segment_number',
  'plural_form',
  'source_text',
  'target_text',
  'status',
  'match_percent',
  'notes',
  'context_before',
  'context_after',
  'tags',
  'word_count',
  'char_count',
  'review_status',
  'revision_type',
  'created_at',
  'updated_at',
  'open_status',
] as const satisfies readonly (keyof Segment)[]

const atOnce = 5000
const first = 100

interface Range {
  p_after?: number
  p_until?: number
  p_ids?: string[]
}

/** The server sends rows as plain lists: of 50,000, their names alone would be megabytes. */
async function readSome(translation_id: string, range: Range): Promise<Segment[]> {
  const rows = (await callDatabase('versalo_read_segments', {
    p_translation_id: translation_id,
    ...range,
  })) as unknown[][]
  return rows.map((row) => {
    const segment: Record<string, unknown> = { translation_id }
    for (let i = 0; i < columns.length; i += 1) segment[columns[i]!] = row[i]
    return segment as unknown as Segment
  })
}

const order = (a: Segment, b: Segment) =>
  a.segment_number - b.segment_number || a.plural_form - b.plural_form

const table = keptTable({
  table: 'versalo_segments',
  scope: 'translation_id',
  fields: ['target_text', 'status', 'match_percent', 'revision_type', 'notes'],
  // Or a confirmation would land on words that a colleague wrote meanwhile.
  together: [['target_text', 'status', 'match_percent', 'revision_type']],
  order: (a, b) => order(a as Segment, b as Segment),
  nameOf: ({ segment_number, source_text }) => `#${segment_number} ${source_text.slice(0, 80)}`,
}) as unknown as KeptListKind<Segment>

/** The segments that go on with these in a newer version of their file, by the former ones. */
async function successorsOf(ids: readonly string[]) {
  const rows = await inParts([...ids], (part) =>
    supabase.from('versalo_segments').select('id, translation_id, former_id').in('former_id', part),
  )
  return new Map(rows.map((row) => [row.former_id!, row]))
}

/** The texts of one file in one language. */
export const keptSegments: KeptListKind<Segment> = {
  ...table,
  mostByIds: 5000,
  /**
   * Whoever comes back from the train may have worked in a version that was replaced meanwhile. Their words go into the
   * newer one, where they are read again before they count as confirmed.
   */
  async send(scope, waiting, userId, onProgress) {
    try {
      return await table.send(scope, waiting, userId, onProgress)
    } catch (cause) {
      const { changed = new Map<string, Fields>() } = waiting.change
      const isClosed = toBackendError(cause).kind === 'refused' && changed.size > 0
      const next = isClosed ? await successorsOf([...changed.keys()]) : undefined
      const place = next?.values().next().value?.translation_id
      if (!next || !place || next.size < changed.size) throw cause
      const moved = (fields: ReadonlyMap<string, Fields>, change: (own: Fields) => Fields) =>
        new Map([...fields].map(([id, own]) => [next.get(id)!.id, change(own)]))
      const { disputed } = await table.send(
        place,
        {
          ...waiting,
          change: {
            changed: moved(changed, (own) =>
              own.status === 'confirmed' ? { ...own, status: 'translated' } : own,
            ),
          },
          before: moved(waiting.before, ({ target_text }) =>
            target_text === undefined ? {} : { target_text },
          ),
        },
        userId,
        onProgress,
      )
      // Somebody wrote there, too. The words stay on this device, where their author sees them.
      if (disputed.size > 0) throw cause
      return { disputed: new Map(), gone: [], stayed: [] }
    }
  },
  async readFirst(scope) {
    const rows = await readSome(scope, { p_after: 0, p_until: first })
    return { rows: rows.sort(order), isAll: false }
  },
  async read(scope, ids) {
    if (ids) return ids.length ? readSome(scope, { p_ids: [...ids] }) : []
    const rows: Segment[] = []
    for (let start = 0; ; start += 3 * atOnce) {
      const parts = await Promise.all(
        [0, 1, 2].map((i) => {
          const p_after = start + i * atOnce
          return readSome(scope, { p_after, p_until: p_after + atOnce })
        }),
      )
      for (const part of parts) for (const row of part) rows.push(row)
      if (parts[2]!.length === 0) return rows
    }
  },
}
