/*
 * Lists the pay runs of a workspace as cards that open to show their payslips, and lets those who
 * may pay from a run's company pay it. The page holds two ids, one for the open card and one for
 * the run being paid, and looks the latter up in the list on each render. Paying starts in the
 * card, which first asks afresh whether a draft still holds, and only then has the page show the
 * dialog. The dialog reads that answer from the query cache, offers to work out an outdated draft
 * again, and sends the payment through `processPayrollRun`.
 */
import { useQuery } from '@tanstack/react-query'
import { Banknote, ChevronDown, ChevronRight, RefreshCw, Wallet } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { queryClient } from '#core/data/queries.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useNotation, writeMoney } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { typedNumber } from '#lib/number.ts'
import { statusTone, wordsOf } from '../records/module.ts'
import { useCrew } from '../records/useCrew.ts'
import {
  accountsOf,
  draftStateOf,
  type PayrollRun,
  payslipsOf,
  processPayrollRun,
  runsOf,
  workOutAgain,
} from './payrollRuns.ts'

/** The pay runs of the workspace's finance companies. There is one payroll, and this is where HR looks at it. */
export default function PayrollPage() {
  const { workspaceId, me } = useCrew()
  const navigate = useNavigate()
  const query = useQuery(runsOf(workspaceId))
  // A single id, so opening one card closes the one before.
  const [openId, setOpenId] = useState<string>()
  // The id is kept and not the run itself, so that the dialog gets the row as last read. After a
  // draft is worked out again, its title and the total that is sent both come from the new row.
  const [paidId, setPaidId] = useState<string | null>()
  const paid = query.data?.find(({ id }) => id === paidId)
  return (
    <>
      <div className="flex shrink-0 flex-wrap items-center gap-3">
        <p className="min-w-0 flex-1 text-muted-foreground">
          Everyone is paid in finance, with taxes and days without pay worked out there.
        </p>
        {me.runs_payroll && (
          <Button onClick={() => navigate('/fiscora/pay-runs/new')}>New pay run</Button>
        )}
      </div>
      <QueryView
        query={query}
        empty={
          me.has_finance ? (
            <EmptyState
              icon={Wallet}
              isSecondOffer
              title="No pay runs yet"
              description="Each one has a payslip for everyone it pays."
              {...(me.runs_payroll && {
                actionLabel: 'New pay run',
                onAction: () => navigate('/fiscora/pay-runs/new'),
              })}
            />
          ) : (
            <NoFinance />
          )
        }
      >
        {(runs) => (
          <ul className="flex flex-col gap-3">
            {runs.map((run) => (
              <li key={run.id}>
                <RunCard
                  run={run}
                  mayPay={me.pays_in.includes(run.company_id ?? '')}
                  isOpen={run.id === openId}
                  onToggle={() => setOpenId(run.id === openId ? undefined : (run.id ?? undefined))}
                  onPay={() => setPaidId(run.id)}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {paid && <PayDialog run={paid} onClose={() => setPaidId(undefined)} />}
    </>
  )
}

/** Whoever pays people needs books to keep it in. */
export function NoFinance() {
  const navigate = useNavigate()
  return (
    <EmptyState
      icon={Banknote}
      title="Finance isn’t set up yet"
      description="Pay and expenses are kept in the books of a company."
      actionLabel="Set up finance"
      onAction={() => navigate('/fiscora')}
    />
  )
}

interface RunCardProps {
  run: PayrollRun
  /**
   * Whether the run's company is among those in `me.pays_in`. A completed run offers no payment
   * even then.
   */
  mayPay: boolean
  isOpen: boolean
  onToggle: () => void
  onPay: () => void
}

/**
 * Shows one run, folded or open. Whether it is open is up to the page. The payslips are mounted
 * only while the card is open, so a folded card does not ask for them.
 */
function RunCard({ run, mayPay, isOpen, onToggle, onPay }: RunCardProps) {
  const { day: writeDay } = useNotation()
  // A missing amount is written as 0, and a run without a currency as US dollars.
  const money = (amount: number | null) => writeMoney(Number(amount), run.currency ?? 'USD')
  // Deductions come off gross pay, so whatever net pay holds beyond gross less deductions was
  // added without tax. With a gross of 5,000, deductions of 1,000 and a net of 4,200, that is
  // 4,200 + 1,000 − 5,000 = 200. The card names it only when it is above zero, since the other
  // three figures add up by themselves otherwise.
  const untaxed = Number(run.total_net) + Number(run.total_deductions) - Number(run.total_gross)
  // The capital letter matters: JSX would take a lowercase name for an HTML element.
  const Chevron = isOpen ? ChevronDown : ChevronRight
  // The run's id is part of the command's id, which keeps the commands of several cards apart.
  const pay: Command = {
    id: `crew-pay-run.pay.${run.id}`,
    label: 'Process & Pay',
    // To look through thousands of payslips takes a moment, in which the button is busy.
    run: async () => {
      // A `staleTime` of 0 makes this ask again even if an answer is cached, as salaries or leave
      // may have changed since. `prefetchQuery` does not throw, so the dialog opens after a
      // failure, too, and gives a warning there. Runs past the draft state skip this, because
      // their query is disabled.
      if (run.status === 'draft')
        await queryClient.prefetchQuery({ ...draftStateOf(run), staleTime: 0 })
      // Has to come after the wait: the dialog renders nothing while its draft query is loading,
      // and by now the answer is normally in the cache.
      onPay()
    },
  }
  return (
    <Card className="flex flex-col p-0">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="flex items-center gap-3 p-3 text-left"
      >
        <Banknote aria-hidden className="size-5 text-muted-foreground" />
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{run.run_name}</span>
          <span className="text-muted-foreground text-xs">
            {`${writeDay(run.period_start!)} – ${writeDay(run.period_end!)}`}
          </span>
        </span>
        <span className="text-right">
          <span className="block font-medium tabular-nums">{money(run.total_net)}</span>
          <span className="text-muted-foreground text-xs">Net pay</span>
        </span>
        <StatusBadge tone={statusTone(run.status ?? '')} className="w-24">
          {wordsOf(run.status ?? '')}
        </StatusBadge>
        <Chevron aria-hidden className="size-4 text-muted-foreground" />
      </button>
      {isOpen && (
        <div className="flex flex-col gap-3 border-t p-3">
          <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
            <span>
              Gross: <b className="tabular-nums">{money(run.total_gross)}</b>
            </span>
            <span>
              Deductions: <b className="tabular-nums">{money(run.total_deductions)}</b>
            </span>
            {untaxed > 0 && (
              <span>
                Not taxed: <b className="tabular-nums">{money(untaxed)}</b>
              </span>
            )}
            <span>
              Net: <b className="tabular-nums">{money(run.total_net)}</b>
            </span>
            {mayPay && run.status !== 'completed' && (
              <CommandButton command={pay} variant="default" size="sm" className="ml-auto" />
            )}
          </div>
          <Payslips run={run} />
        </div>
      )}
    </Card>
  )
}

/**
 * Lists who is paid in a run. The amounts and names come from the payslips, while the picture and
 * job title come from the crew's current records.
 */
function Payslips({ run }: { run: PayrollRun }) {
  const { byId } = useCrew()
  const query = useQuery(payslipsOf(run.id!))
  // Taken from the query's result, so the columns below are checked against the fields that are
  // really read.
  type Payslip = NonNullable<typeof query.data>[number]
  type Amount = 'base_salary' | 'allowances' | 'deductions' | 'tax' | 'net_pay'
  // Builds one money column. The five amounts differ only in key and header, and share the run's
  // currency.
  const amount = (key: Amount, header: string): Column<Payslip> => ({
    id: key,
    header,
    width: 130,
    align: 'right',
    // Compares as numbers, since as text 1000 would come before 900. A missing amount sorts as 0.
    sort: (slip) => Number(slip[key]),
    // Both 0 and a missing amount become a dash, because `Number(null)` is 0.
    cell: (slip) =>
      Number(slip[key]) === 0 ? '—' : writeMoney(Number(slip[key]), run.currency ?? 'USD'),
  })
  const columns: Column<Payslip>[] = [
    {
      id: 'name',
      header: 'Name',
      sort: ({ employee_name }) => employee_name,
      // Somebody who is not in `byId` still has a row with the name from the payslip, only without
      // picture and job title.
      cell: ({ employee_name, employee_id }) => (
        <span className="flex items-center gap-2">
          <Avatar
            name={employee_name ?? ''}
            src={byId.get(employee_id ?? '')?.avatar_url}
            className="size-6"
          />
          <span className="truncate">{employee_name}</span>
          <span className="truncate text-muted-foreground">
            {byId.get(employee_id ?? '')?.job_title}
          </span>
        </span>
      ),
    },
    amount('base_salary', 'Salary'),
    amount('allowances', 'On top'),
    amount('deductions', 'Taken off'),
    amount('tax', 'Taxes'),
    amount('net_pay', 'Net pay'),
    {
      id: 'status',
      header: 'Status',
      width: 110,
      cell: ({ status }) => (
        <StatusBadge tone={statusTone(status ?? '')}>{wordsOf(status ?? '')}</StatusBadge>
      ),
    },
  ]
  return (
    <DataTable
      label="Payslips"
      columns={columns}
      rows={query.data}
      query={query}
      rowId={({ id }) => id!}
      className="max-h-96"
      empty={<EmptyState icon={Wallet} title="Nobody is in this pay run" />}
    />
  )
}

/**
 * Asks for the account, the day and, where the books lack one, the exchange rate, then pays the
 * run. It is mounted anew for each opening, so nothing typed for an earlier run is left over.
 */
function PayDialog({ run, onClose }: { run: PayrollRun; onClose: () => void }) {
  const { day: writeDay } = useNotation()
  // If the accounts fail to load, the list is empty and `isPending` is false. The dialog then
  // opens and says why, but cannot be submitted.
  const { data: accounts = [], isPending, error } = useQuery(accountsOf(run.company_id!))
  // Disabled for a run that is no longer a draft. The wait below therefore goes by `isLoading`,
  // which is false for a disabled query, whereas `isPending` would stay true and the dialog would
  // never show.
  const draft = useQuery(draftStateOf(run))
  const [account, setAccount] = useState<string>()
  const [day, setDay] = useState(run.payment_date)
  // Kept as typed and turned into a number on submit. `processPayrollRun` leaves out a rate that
  // is null or 0.
  const [rate, setRate] = useState('')
  // The first account stands until the user picks another. It is undefined when there is none,
  // which blocks submitting.
  const chosen = account ?? accounts[0]?.id
  // The currency for which a rate is missing, if one is. It sets the direction of the rate: for a
  // run in EUR and books in USD, the label reads “EUR for one USD”, so 0.92 means that a dollar
  // costs 0.92 euros.
  const booksIn = draft.data?.rate_needed
  // A choice that fills itself later would count as the user's.
  if (isPending || draft.isLoading) return null
  return (
    <FormDialog
      title={`Pay ${writeMoney(Number(run.total_net), run.currency ?? 'USD')}`}
      description={`${run.run_name} is approved, paid and posted in one step.`}
      submitLabel="Process & Pay"
      size="sm"
      canSubmit={chosen !== undefined}
      onClose={onClose}
      onSubmit={async () => {
        // Returns before anything is written. The key is the name of the “Paid on” field below.
        if (!day) return { day: 'Enter the day on which it was paid.' }
        // The account can be asserted because `canSubmit` requires one. The run's net total goes
        // along, the same figure that the title shows.
        await processPayrollRun(run, chosen!, day, typedNumber(rate))
      }}
    >
      {draft.data?.outdated && <Outdated run={run} />}
      {draft.error && (
        <Notice tone="warning">
          Whether this pay run is up to date could not be looked up. {draft.error.message}
        </Notice>
      )}
      <Field
        label="From"
        help={
          accounts.length === 0 &&
          (error
            ? 'The bank accounts could not be loaded.'
            : 'This company has no bank account in finance yet.')
        }
      >
        <Select
          value={chosen ?? null}
          onValueChange={setAccount}
          options={accounts.map(({ id, account_name, currency }) => ({
            value: id,
            label: account_name,
            detail: currency,
          }))}
        />
      </Field>
      <Field label="Paid on" name="day">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      {booksIn && (
        <Field
          label={`${run.currency} for one ${booksIn}`}
          help={`The company has no rate for ${writeDay(run.payment_date!)} yet.`}
        >
          <NumericInput required noFormat step="0.0001" value={rate} onChange={setRate} />
        </Field>
      )}
    </FormDialog>
  )
}

/** Says that a draft no longer follows from what is known, and brings it up to date. */
function Outdated({ run }: { run: PayrollRun }) {
  const again: Command = {
    id: 'crew-pay-run.again',
    label: 'Work out again',
    icon: RefreshCw,
    // Reports the pay runs and their lines as changed. The list, the payslips and the draft state
    // all name these tables as their sources.
    run: () => workOutAgain(run),
  }
  return (
    <Notice tone="warning" title="This pay run is out of date">
      <p>Salaries, last days, leave, taxes or what was agreed on top have changed since.</p>
      <CommandButton command={again} size="sm" className="mt-2" />
    </Notice>
  )
}
