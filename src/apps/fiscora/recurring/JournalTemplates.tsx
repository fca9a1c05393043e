import { BookCopy, Pencil, Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { journalTotals } from '#lib/ledger/journal.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { type JournalTemplate, useJournalTemplates } from './journalTemplates.ts'
import { toFormLines } from './storedLines.ts'
import { TemplateDialog } from './TemplateDialog.tsx'

export default function JournalTemplates() {
  const { query, remove } = useJournalTemplates()
  const { money } = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('accounting.edit')
  const [edited, setEdited] = useState<JournalTemplate | 'new'>()
  const add: Command = {
    id: 'journal-template.add',
    label: 'New template',
    icon: Plus,
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const columns = useMemo<Column<JournalTemplate>[]>(
    () => [
      { id: 'name', header: 'Name', sort: ({ name }) => name, cell: ({ name }) => name },
      { id: 'description', header: 'Description', cell: ({ description }) => description },
      {
        id: 'lines',
        header: 'Lines',
        width: 90,
        align: 'right',
        cell: ({ lines }) => toFormLines(lines).length,
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 140,
        align: 'right',
        cell: ({ lines }) => money(journalTotals(toFormLines(lines)).totalDebits),
      },
    ],
    [money],
  )
  const commandsOf = (template: JournalTemplate): Command[] => [
    {
      id: `journal-template.edit.${template.id}`,
      label: 'Edit',
      icon: Pencil,
      run: () => setEdited(template),
    },
    {
      id: `journal-template.remove.${template.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        const agreed = await confirm({
          title: `Delete “${template.name}”?`,
          confirmLabel: 'Delete',
        })
        if (agreed) await remove(template.id)
      },
    },
  ]

  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Lines for entries that you write now and then. A new entry offers them under “Templates”.
        </p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Journal templates"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={canEdit ? setEdited : undefined}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={BookCopy}
            title="No templates yet"
            description="Keep the lines of an entry that you write again and again."
            command={add}
          />
        }
      />
      {edited && (
        <TemplateDialog
          template={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
