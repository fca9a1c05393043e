/*
 * Holds the sections of an offer's pages as a list without their texts, and the actions on them:
 * publishing, taking off, ordering, deleting and counting open comments. Status and order go
 * through database functions, while deleting works on the table itself. These writes share
 * `changes`, which names what they touch. Publishing can take two rounds, with a question to the
 * user in between.
 */
import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { PageKey } from '../parts/pages.ts'

/** Without the texts, which can be long. */
const columns = [
  'id',
  'workspace_id',
  'page',
  'title',
  'body_revision',
  'position',
  'status',
  'has_changes',
  'published_at',
  'publish_at',
  'expire_at',
  'created_by',
  'created_at',
  'updated_at',
] as const

export const sections = defineRecords({
  table: 'offerly_content_sections',
  key: 'offerly-content-sections',
  scope: 'workspace_id',
  columns,
  order: [['position', 'asc']],
  messages: { added: 'Section created' },
})

/**
 * Narrowed to the columns that are fetched, so that reading `body` from a listed section fails to
 * compile.
 */
export type Section = Pick<
  ReturnType<typeof sections.useList>['rows'][number],
  (typeof columns)[number]
>

const changes = ['offerly_content_sections', 'history'] as const

const list = new Intl.ListFormat('en')

/**
 * Resolves to the sections the database reports as unfinished, which `publish` turns into its
 * question.
 */
const setStatus = (ids: string[], status: 'draft' | 'published', withUnfinished = false) =>
  write({
    run: () =>
      callDatabase('offerly_set_status', {
        p_ids: ids,
        p_status: status,
        p_with_unfinished: withUnfinished,
      }),
    changes,
  })

/** Shows visitors the texts as they read now, after a question where one isn't finished. */
export async function publish(ids: string[]): Promise<boolean> {
  const unfinished = await setStatus(ids, 'published')
  // Say three ids are sent and two come back as unfinished: the user is asked about those two, and
  // on agreement all three ids are sent again with `withUnfinished` set. Declining returns false,
  // without the second call or the toast.
  if (unfinished.length > 0) {
    const agreed = await confirm({
      ...questionAbout(unfinished),
      confirmLabel: 'Publish as it stands',
      cancelLabel: 'Not yet',
    })
    if (!agreed) return false
    await setStatus(ids, 'published', true)
  }
  toast.success('Status updated')
  return true
}

/** A text that nobody is writing in has gaps. */
function questionAbout(unfinished: readonly { title: string; writer: string }[]) {
  // The Set names a title once even if several rows carry it, as when two people write in the same
  // text.
  const named = (found: typeof unfinished) =>
    list.format(new Set(found.map(({ title }) => `“${title}”`)))
  // A row with a writer is being written in, one with an empty writer has gaps. Each row falls
  // into exactly one of the two groups.
  const written = unfinished.filter(({ writer }) => writer)
  const withGaps = unfinished.filter(({ writer }) => !writer)
  const gaps =
    withGaps.length > 0 &&
    `Visitors would read “…” in ${named(withGaps)}, where words of your own belong.`
  // With nobody writing, the gaps are all there is to ask about. Otherwise the writers make the
  // title, and the gaps follow as a second sentence if there are any.
  if (written.length === 0) return { title: 'There are still gaps', description: gaps || '' }
  const writers = [...new Set(written.map(({ writer }) => writer))]
  // Counts titles, not rows: two writers in one text give "A and B are still writing" above "as it
  // stands".
  const isOne = new Set(written.map(({ title }) => title)).size === 1
  return {
    title: `${list.format(writers)} ${writers.length === 1 ? 'is' : 'are'} still writing`,
    description: [
      `Visitors would read ${named(written)} as ${isOne ? 'it stands' : 'they stand'} now, half a sentence included.`,
      gaps,
    ]
      .filter(Boolean)
      .join(' '),
  }
}

export async function takeOff(ids: string[]): Promise<void> {
  await setStatus(ids, 'draft')
  toast.success('Status updated')
}

export const orderSections = (workspaceId: string, ordered: readonly Section[]) =>
  write({
    run: () => callDatabase('offerly_order_sections', { p_ids: ordered.map(({ id }) => id) }),
    changes,
    failure: 'The order wasn’t saved',
    expect: {
      key: sections.list(workspaceId).queryKey,
      // Works out the list as it will be: the other pages' sections keep their order and the
      // reordered page follows in its new one. With nothing in `ordered`, no page matches
      // `undefined` and the held list stays whole.
      update: (held) => {
        const others = (held as Section[]).filter(({ page }) => page !== ordered[0]?.page)
        return [...others, ...ordered]
      },
    },
  })

/** All of them or, where one isn't the caller's to delete, none. */
export const deleteSections = (ids: string[]) =>
  write({
    run: async () => {
      const rows = supabase.from('offerly_content_sections').delete().in('id', ids)
      // A delete that matches no row isn't an error to the database, so the deleted ids are asked
      // for. None coming back means that nothing was deleted, and that has to be thrown to be
      // noticed.
      const gone = dataOf(await rows.select('id')) ?? []
      if (gone.length === 0) {
        throw new BackendError('refused', 'You can’t delete this, or it is gone already.')
      }
    },
    changes,
    success: ids.length === 1 ? 'Section deleted' : 'Sections deleted',
  })

/** How many comments are open, by section. */
export const commentCounts = (workspaceId: string | undefined, page: PageKey) =>
  tableQuery({
    key: ['offerly-comment-counts', workspaceId ?? null, page],
    tables: ['offerly_comments', 'offerly_content_sections'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const counts = await callDatabase('offerly_comment_counts', {
        p_workspace_id: workspaceId ?? '',
        p_page: page,
      })
      // Turned into a Map so that a section's count is found by its id, without searching the
      // rows.
      return new Map(counts.map(({ section_id, open_count }) => [section_id, open_count]))
    },
  })
