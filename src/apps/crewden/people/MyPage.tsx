/*
 * Shows the signed-in person their own record, made of two reads: the directory entry, which the
 * page cannot do without, and the whole record, which may come later. The head and the record tabs
 * need only the first; particulars, earlier times and salary history wait for the second. Payslips
 * have a query of their own. Requests either open another place or put a register's dialog over
 * this page.
 */
import { useQuery } from '@tanstack/react-query'
import { Download } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { savePdf } from '#core/files/saveFile.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation, writeMoney } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { Day } from '#lib/day.ts'
import grievances from '../modules/grievances.ts'
import maintenanceRequests from '../modules/maintenanceRequests.ts'
import travelRequests from '../modules/travelRequests.ts'
import workplaceRequests from '../modules/workplaceRequests.ts'
import { useModuleRegister } from '../parts/useModuleRegister.ts'
import type { Module } from '../records/module.ts'
import { personOf, type WholePerson } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { EarlierTimes } from './EarlierTimes.tsx'
import { PersonHead } from './PersonHead.tsx'
import { PersonParticulars } from './PersonParticulars.tsx'
import { PersonRecords } from './PersonRecords.tsx'
import { usePayrollGap } from './payrollGap.ts'
import { SalaryHistory } from './SalaryHistory.tsx'

/**
 * One line of the payslip list. The id belongs to the line itself, while payslip_id names the
 * paper to fetch, so a period can be listed before or without a file to download.
 */
interface Payslip {
  id: string
  period_start: Day
  period_end: Day
  paid_on: Day
  currency: string
  gross_pay: number
  net_pay: number
  /** The paper, where one was made. */
  payslip_id: string | null
}

/**
 * The query stays disabled until the workspace is known. That is what lets read assert the id, and
 * why the key needs null as a stand-by value.
 */
const payslipsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['crewden-my-payslips', workspaceId ?? null],
    tables: ['ledgra_pay_runs', 'ledgra_payslips'],
    enabled: Boolean(workspaceId),
    // The cast is unchecked: the fields of Payslip have to match what the database function
    // returns, or the list shows wrong or empty values without a type error.
    read: async () =>
      (await callDatabase('crewden_my_payslips', {
        p_workspace_id: workspaceId!,
      })) as unknown as Payslip[],
  })

/** What people ask for most: a form that opens here, or the place where they see what is taken or paid already. */
const wishes: [label: string, form: Module | string][] = [
  ['Ask for a trip', travelRequests],
  ['Ask for something at work', workplaceRequests],
  ['Report a repair', maintenanceRequests],
  ['Claim an expense', 'expenses'],
  ['Book a room', 'bookings/roomBookings'],
  ['Complain', grievances],
]

/** What somebody finds of themselves: payslips, letters, and what they asked for. */
export default function MyPage() {
  const { me, byId, directory } = useCrew()
  const { open } = useFrame()
  // The page shows the first record linked to the caller. With none linked, the lookup in byId
  // finds nobody and the early return below takes over.
  const id = me.person_ids[0] ?? ''
  const person = byId.get(id)
  // Undefined while loading and possibly null afterwards, so the sections that need the whole
  // record test for it first.
  const whole = useQuery(personOf(id)).data
  const [asked, setAsked] = useState<Module>()
  // Whoever has left may ask for nothing, and the whole row of buttons goes. For the others only
  // the expense claim depends on a further permission, claims_expenses.
  const mayWish = wishes.filter(
    ([, form]) => !me.has_left && (form !== 'expenses' || me.claims_expenses),
  )
  // This return has to stay below the hooks, which React needs in the same order on each render.
  // The query view speaks for a directory that is loading or has failed; once loaded without a
  // matching person, its body draws nothing.
  if (!person) {
    return (
      <QueryView query={directory} failure="Your record could not be loaded.">
        {() => null}
      </QueryView>
    )
  }
  return (
    <>
      <PersonHead person={person} />
      {mayWish.length > 0 && (
        <div className="flex flex-wrap gap-2">
          {mayWish.map(([label, form]) => (
            <Button
              key={label}
              variant="outline"
              size="sm"
              onClick={() => (typeof form === 'string' ? open(form) : setAsked(form))}
            >
              {label}
            </Button>
          ))}
        </div>
      )}
      <Payslips person={whole ?? undefined} />
      {whole && <PersonParticulars person={whole} />}
      {whole && <EarlierTimes person={whole} />}
      {whole && <SalaryHistory person={whole} />}
      <PersonRecords id={person.id} />
      {asked && <AskDialog module={asked} onClose={() => setAsked(undefined)} />}
    </>
  )
}

/**
 * A component of its own because useModuleRegister is a hook and needs a module. Mounted only once
 * one is chosen, it can call the hook without a condition.
 */
function AskDialog({ module, onClose }: { module: Module; onClose: () => void }) {
  const { workspaceId } = useCrew()
  const register = useModuleRegister(module)
  return <RegisterDialog register={register} scopeId={workspaceId!} onClose={onClose} />
}

function Payslips({ person }: { person?: WholePerson }) {
  const { workspaceId, me } = useCrew()
  const { day: writeDay } = useNotation()
  const query = useQuery(payslipsOf(workspaceId))
  // The person is undefined until the whole record is there, so the empty list may first show one
  // of the general sentences and then the one about taxes. A gap goes before the question whether
  // somebody has left.
  const gap = usePayrollGap(person)
  // Takes the id of the paper, not of the line. The file is named after the last day of the
  // period, such as payslip-2024-03-31.pdf.
  const save = async (id: string, name: string) => {
    const data = await callDatabase('crewden_my_payslip', { p_payslip_id: id })
    // An empty answer saves no file.
    if (data) savePdf(name, data)
  }
  return (
    <Section title="Payslips">
      <QueryView
        query={query}
        empty={
          <p className="text-muted-foreground">
            {gap
              ? `Payroll here can’t work out taxes in ${gap}. Ask HR who makes your payslips.`
              : me.has_left
                ? 'You have none here.'
                : 'Your payslips will be here once you are paid.'}
          </p>
        }
      >
        {(payslips) => (
          <ul className="flex max-h-80 flex-col divide-y overflow-auto rounded-lg border bg-card">
            {payslips.map((payslip) => (
              <li key={payslip.id} className="flex min-h-9 shrink-0 items-center gap-3 px-3">
                <span className="min-w-0 flex-1 truncate">
                  {`${writeDay(payslip.period_start)} – ${writeDay(payslip.period_end)}`}
                </span>
                <span className="text-muted-foreground tabular-nums">
                  {writeMoney(payslip.gross_pay, payslip.currency)}
                </span>
                <span className="w-28 text-right font-medium tabular-nums">
                  {writeMoney(payslip.net_pay, payslip.currency)}
                </span>
                {payslip.payslip_id && (
                  <IconButton
                    icon={Download}
                    label="Download"
                    size="icon-sm"
                    onClick={() => save(payslip.payslip_id!, `payslip-${payslip.period_end}.pdf`)}
                  />
                )}
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </Section>
  )
}
