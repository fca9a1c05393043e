/*
 * Lists the forms that the current user has put in the trash and lets them be restored or deleted
 * for good. The trash holds just form ids and times, so its entries are joined with the kept forms
 * of the workspace to get their titles. Restoring removes the trash entry and leaves the form
 * alone; deleting clears the answers first and then the form. Both work on one row or a selection
 * through the same commands.
 */
import { useQuery } from '@tanstack/react-query'
import { ListChecks, RotateCcw, Trash2 } from 'lucide-react'
import { useMemo } from 'react'
import { changeEach, changeMany } from '#core/data/changeMany.ts'
import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { removeRow } from '#core/data/records.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { Badge } from '#core/ui/Badge.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Page, PageHeader } from '#core/ui/Page.tsx'
import { useInquira } from '../parts/useInquira.ts'
import { keptForms, trashOf } from '../records/forms.ts'
import { daysLeft } from './daysLeft.ts'

interface TrashedForm {
  id: string
  title: string
  deletedAt: string
  daysLeft: number
}

/**
 * Shared by both actions, which spread it into their call so that forms are named alike.
 */
const words = { noun: 'form', nameOf: ({ title }: TrashedForm) => title }

/**
 * One request for the whole selection. Only the trash is listed as changed, because the form's own
 * row isn't touched.
 */
const restore = (forms: readonly TrashedForm[]) =>
  changeMany({
    ...words,
    items: forms,
    done: 'restored',
    // The column is returned under the name `id`, the same name that the items carry their form id
    // under.
    ask: (ids) => supabase.from('inquira_trash').delete().in('form_id', ids).select('id:form_id'),
    changes: ['inquira_trash'],
  })

/**
 * Goes form by form, as each may need several calls.
 */
const deleteForGood = (forms: readonly TrashedForm[]) =>
  changeEach({
    ...words,
    items: forms,
    done: 'deleted',
    run: async ({ id }) => {
      // Each call removes some answers and returns a number; it is repeated until that is 0. If
      // one fails, the loop ends with the error and the form stays, so deleting can be tried
      // again.
      while ((await callDatabase('inquira_remove_answers', { p_form_id: id })) > 0);
      // Comes last, so that the form is still there while its answers are being removed.
      await removeRow('inquira_forms', id)
    },
    changes: ['inquira_trash', 'inquira_forms', 'inquira_responses'],
  })

/**
 * 11 days and more are neutral, 4 to 10 a warning, 3 and fewer destructive. A form deleted 27.5
 * days ago has 30 − 27 = 3 left and is destructive.
 */
const tone = (left: number) => (left > 10 ? 'neutral' : left > 3 ? 'warning' : 'destructive')

/** The forms that somebody has put away. After thirty days they are deleted with all that was answered. */
export default function TrashView() {
  const { userId, workspaceId = '' } = useInquira()
  const query = useQuery(trashOf(userId))
  const { rows: forms } = useKeptList(keptForms, workspaceId)
  const { date } = useNotation()
  // Stays undefined until the trash has loaded, which keeps “not loaded” apart from an empty
  // trash.
  const rows = useMemo(() => {
    // A map spares a search through all forms for each entry.
    const byId = new Map(forms.map((form) => [form.id, form]))
    return query.data?.flatMap((entry): TrashedForm[] => {
      const form = byId.get(entry.form_id)
      // Those of another workspace stand in its own trash.
      if (!form) return []
      return [
        {
          id: entry.form_id,
          title: form.title || 'Unknown Form',
          deletedAt: entry.deleted_at,
          daysLeft: daysLeft(entry.deleted_at, Date.now()),
        },
      ]
    })
  }, [query.data, forms])

  // “Deleted by” can say “You” in each row because the trash is asked for by the user's own id.
  const columns: Column<TrashedForm>[] = [
    {
      id: 'title',
      header: 'Form',
      sort: ({ title }) => title,
      cell: ({ title }) => (
        <span className="flex min-w-0 items-center gap-2">
          <ListChecks aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          <span className="truncate line-through">{title}</span>
        </span>
      ),
    },
    { id: 'by', header: 'Deleted by', width: 120, cell: () => 'You' },
    {
      id: 'deleted',
      header: 'Deleted',
      width: 130,
      // Sorts by the stored time, not by the date as it is written out, whose order depends on the
      // notation.
      sort: ({ deletedAt }) => deletedAt,
      cell: ({ deletedAt }) => date(deletedAt),
    },
    {
      id: 'left',
      header: 'Is kept for',
      width: 110,
      sort: (row) => row.daysLeft,
      cell: (row) => <Badge tone={tone(row.daysLeft)}>{row.daysLeft}d left</Badge>,
    },
  ]
  // Gets one form from a row's menu or several from the selection.
  const commands = (chosen: TrashedForm[]): Command[] => {
    // One form is called by its title, more by their number.
    const name = chosen.length === 1 ? `“${chosen[0]!.title}”` : counted(chosen.length, 'form')
    return [
      { id: 'trash.restore', label: 'Restore', icon: RotateCcw, run: () => restore(chosen) },
      {
        id: 'trash.delete',
        label: 'Delete for good',
        icon: Trash2,
        destructive: true,
        // Asks first, unlike restoring, which loses nothing.
        run: async () => {
          const isSure = await confirm({
            title: `Delete ${name} for good?`,
            description: 'All answers and their files go with it. This can’t be taken back.',
            confirmLabel: 'Delete',
            destructive: true,
          })
          if (isSure) await deleteForGood(chosen)
        },
      },
    ]
  }
  return (
    <Page>
      <PageHeader
        title="Trash"
        description="After 30 days a form is deleted with everything that was answered."
      />
      <DataTable
        label="Forms in the trash"
        columns={columns}
        rows={rows}
        query={query}
        rowId={({ id }) => id}
        fill
        rowCommands={(row) => commands([row])}
        selectionCommands={commands}
        empty={<EmptyState icon={Trash2} title="The trash is empty" />}
      />
    </Page>
  )
}
