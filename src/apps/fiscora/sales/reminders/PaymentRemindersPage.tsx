import { useQuery } from '@tanstack/react-query'
import { BellRing, Play } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { ReminderSettingsForm } from './ReminderSettingsForm.tsx'
import { reminderSettingsOf, runReminders, type SentReminder, sentReminders } from './reminders.ts'

/** When customers are reminded of what they owe, and which reminders went out. */
export default function PaymentRemindersPage() {
  const { companyId } = useCompanyContext()
  const { money, moment } = useFinanceFormats()
  const { open } = useFrame()
  const confirm = useConfirm()
  const canEdit = useMay('sales.edit')
  const settings = useQuery(reminderSettingsOf(companyId))
  const sent = useQuery(sentReminders(companyId))
  const run: Command = {
    id: 'reminders.run',
    label: 'Run now',
    icon: Play,
    // Only what is saved counts, and without it there are no days to go by.
    available: canEdit && Boolean(settings.data),
    run: async () => {
      const agreed = await confirm({
        title: 'Run Payment Reminders?',
        description:
          'This will process reminder emails for customers in this company using the current saved reminder settings.',
        confirmLabel: 'Run reminders',
      })
      if (agreed) await runReminders(companyId!)
    },
  }
  const columns = useMemo<Column<SentReminder>[]>(
    () => [
      {
        id: 'when',
        header: 'Sent',
        width: 190,
        sort: ({ created_at }) => created_at,
        cell: ({ created_at }) => moment(created_at),
      },
      {
        id: 'invoice',
        header: 'Invoice',
        width: 130,
        sort: ({ invoice }) => invoice?.invoice_number,
        cell: ({ invoice }) => invoice?.invoice_number,
      },
      { id: 'to', header: 'To', sort: ({ sent_to }) => sent_to, cell: ({ sent_to }) => sent_to },
      {
        id: 'step',
        header: 'Reminder',
        width: 170,
        sort: ({ step }) => step,
        cell: ({ step }) =>
          step > 0 ? `${plural(step, 'day')} overdue` : `${plural(-step, 'day')} before`,
      },
      {
        id: 'due',
        header: 'Still due',
        width: 130,
        align: 'right',
        cell: ({ invoice }) => money(invoice?.amount_due ?? 0, invoice?.currency),
      },
    ],
    [money, moment],
  )
  return (
    <>
      <Section
        title="When reminders go out"
        actions={canEdit && <CommandButton command={run} size="sm" />}
        className="shrink-0"
      >
        <QueryView query={settings} isEmpty={() => false}>
          {(stored) => <ReminderSettingsForm key={stored?.id ?? 'new'} stored={stored} />}
        </QueryView>
      </Section>
      <h2 className="shrink-0 font-semibold text-base">Sent</h2>
      <DataTable
        label="Sent reminders"
        columns={columns}
        rows={sent.data}
        query={sent}
        rowId={({ id }) => id}
        fill
        onOpen={({ invoice_id }) => open(`invoices/${invoice_id}`)}
        empty={<EmptyState icon={BellRing} title="No reminders sent yet" />}
      />
    </>
  )
}
