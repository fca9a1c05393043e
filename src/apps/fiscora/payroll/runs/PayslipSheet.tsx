import { ChevronDown, ChevronUp, RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { DialogBody, DialogFooter, Sheet } from '#core/ui/Dialog.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { numberText, roundTo, toNumber } from '#lib/number.ts'
import {
  type EmployeeDeduction,
  employeeDeductions,
} from '#lib/payroll/computePayrollDeductions.ts'
import type { PayFrequency } from '#lib/payroll/countries.ts'
import { type EarlierPays, taxFactsOf } from '#lib/payroll/earlierPay.ts'
import { workOutLine } from '#lib/payroll/payLine.ts'
import { deductionLabels, employerLabels, untaxedLabel } from '#lib/payroll/payslip.ts'
import type { PayrollEmployee } from '#lib/payroll/people.ts'
import type { PayrollTaxTable } from '#lib/payroll/taxTables.ts'
import { readObject, readText } from '#lib/read.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { PayslipGroup, PayslipRow } from './PayslipRows.tsx'
import { type PayRunLine, savePayRunLine, type WholePayRun } from './payRuns.ts'
import { deductedFrom } from './payslipColumns.tsx'

interface PayslipSheetProps {
  run: WholePayRun
  line: PayRunLine
  employee?: PayrollEmployee
  tables: readonly PayrollTaxTable[]
  earlier: EarlierPays
  canEdit: boolean
  /** The payslips before and after it, as the list shows them. */
  previous?: string
  next?: string
  onOpen: (lineId: string | undefined) => void
}

type AmountField =
  | 'base_salary'
  | 'unpaid_days'
  | 'bonus'
  | 'overtime_pay'
  | 'untaxed_pay'
  | 'other_deductions'
  | 'benefits'
  | 'hours_worked'

/** With its cents; nothing is an empty field. */
const amountText = (amount: number | null): string => (amount ? amount.toFixed(2) : '')

/** Of these, a draft that is worked out again takes what was typed before what is known of the person. */
const keptByHand: readonly AmountField[] = [
  'base_salary',
  'unpaid_days',
  'bonus',
  'untaxed_pay',
  'other_deductions',
]

const isDeduction = (key: string): key is EmployeeDeduction =>
  (employeeDeductions as readonly string[]).includes(key)

/** Days and hours, among what is typed. */
const isCount = (key: AmountField) => key === 'unpaid_days' || key === 'hours_worked'

/** One payslip with the sum behind each figure. In a draft, any of them can be set right. */
export function PayslipSheet({
  run,
  line,
  employee,
  tables,
  earlier,
  canEdit,
  previous,
  next,
  onOpen,
}: PayslipSheetProps) {
  const { money: moneyOf, figure } = useFinanceFormats()
  const money = (amount: number) => moneyOf(amount, run.currency)
  const [typed, setTyped] = useState<Partial<Record<AmountField, string>>>({})
  const [fixed, setFixed] = useState<Partial<Record<EmployeeDeduction, string>>>(() =>
    Object.fromEntries(
      line.set_by_hand.filter(isDeduction).map((key) => [key, numberText(line[key])]),
    ),
  )
  const [isChanged, setIsChanged] = useState(false)

  const textOf = (key: AmountField) =>
    typed[key] ?? (isCount(key) ? numberText(line[key] || null) : amountText(line[key]))
  const hourlyRate = employee && !employee.salary ? employee.hourly_rate : null
  const hours = toNumber(textOf('hours_worked'))
  const salary =
    hourlyRate && typed.base_salary === undefined && typed.hours_worked !== undefined
      ? roundTo(hourlyRate * hours, 2)
      : toNumber(textOf('base_salary'))
  const figures = isChanged
    ? workOutLine(
        {
          base_salary: roundTo(salary, 2),
          unpaid_days: toNumber(textOf('unpaid_days')),
          bonus: roundTo(toNumber(textOf('bonus')), 2),
          overtime_pay: roundTo(toNumber(textOf('overtime_pay')), 2),
          untaxed_pay: roundTo(toNumber(textOf('untaxed_pay')), 2),
          other_deductions: roundTo(toNumber(textOf('other_deductions')), 2),
          state_code: line.state_code,
        },
        { ...run, pay_frequency: run.pay_frequency as PayFrequency },
        tables,
        taxFactsOf(line.employee_id, employee, run, earlier),
        Object.fromEntries(
          Object.entries(fixed).map(([key, text]) => [key, roundTo(toNumber(text), 2)]),
        ),
      )
    : line
  const workings = readObject(figures.workings)
  // They are kept with plain English figures, and shown as the company writes its own.
  const how = (key: string) =>
    readText(workings[key], '').replace(/\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d+\.\d+/g, (kept) =>
      figure(Number(kept.replaceAll(',', '')), kept.split('.')[1]?.length ?? 0),
    )

  const edit = (change: typeof typed) => {
    setTyped((now) => ({ ...now, ...change }))
    setIsChanged(true)
  }
  const fix = (key: EmployeeDeduction, text: string | undefined) => {
    setFixed(({ [key]: _, ...others }) =>
      text === undefined ? others : { ...others, [key]: text },
    )
    setIsChanged(true)
  }
  const save = async () => {
    if (!isChanged) return
    await savePayRunLine({
      ...(figures as Partial<PayRunLine>),
      id: line.id,
      benefits: roundTo(toNumber(textOf('benefits')), 2),
      hours_worked: textOf('hours_worked') ? hours : null,
      set_by_hand: [
        ...Object.keys(fixed),
        ...keptByHand.filter((key) => key in typed || line.set_by_hand.includes(key)),
      ],
    })
    setIsChanged(false)
    setTyped({})
  }
  const go = async (id: string | undefined) => {
    await save()
    onOpen(id)
  }

  const input = (key: AmountField, label: string, suffix?: string) => (
    <NumericInput
      aria-label={label}
      {...(isCount(key) ? { step: '0.01' } : { currency: run.currency })}
      suffix={suffix}
      className="w-32"
      placeholder="0"
      value={
        key === 'base_salary' && typed.base_salary === undefined ? amountText(salary) : textOf(key)
      }
      onChange={(text) => edit({ [key]: text })}
    />
  )
  const shownDeductions = employeeDeductions.filter(
    (key) => figures[key] !== 0 || key in fixed || (canEdit && how(key)),
  )
  const employer = (Object.keys(employerLabels) as (keyof typeof employerLabels)[]).filter(
    (key) => figures[key] > 0,
  )

  return (
    <Sheet
      open
      onOpenChange={() => onOpen(undefined)}
      title={line.employee_name}
      description={[line.department, run.run_number].filter(Boolean).join(' · ')}
      size="md"
    >
      <Form
        aria-label={`Payslip of ${line.employee_name}`}
        onSubmit={() => go(next)}
        className="flex-1"
        {...(isChanged && { 'data-dirty': '' })}
      >
        <DialogBody className="gap-5">
          <PayslipGroup title="Earnings" total={['Gross pay', money(figures.gross_pay)]}>
            {canEdit && (hourlyRate || line.hours_worked) ? (
              <PayslipRow
                label="Hours worked"
                how={hourlyRate ? `At ${money(hourlyRate)}` : undefined}
              >
                {input('hours_worked', 'Hours worked')}
              </PayslipRow>
            ) : null}
            <PayslipRow label="Salary for the period">
              {canEdit ? input('base_salary', 'Salary') : money(line.base_salary)}
            </PayslipRow>
            {(canEdit || line.unpaid_pay > 0) && (
              <PayslipRow
                label="Days without pay"
                how={how('unpaid_pay')}
                aside={canEdit && figures.unpaid_pay > 0 && `−${money(figures.unpaid_pay)}`}
              >
                {canEdit
                  ? input('unpaid_days', 'Days without pay', 'days')
                  : `−${money(line.unpaid_pay)}`}
              </PayslipRow>
            )}
            {(canEdit || line.bonus > 0) && (
              <PayslipRow label="Bonus">
                {canEdit ? input('bonus', 'Bonus') : money(line.bonus)}
              </PayslipRow>
            )}
            {(canEdit || line.overtime_pay > 0) && (
              <PayslipRow label="Overtime">
                {canEdit ? input('overtime_pay', 'Overtime') : money(line.overtime_pay)}
              </PayslipRow>
            )}
          </PayslipGroup>
          <PayslipGroup
            title="Deductions"
            total={['Total deductions', money(deductedFrom(figures))]}
          >
            {shownDeductions.map((key) => {
              const isFixed = key in fixed
              return (
                <PayslipRow
                  key={key}
                  label={deductionLabels[key]}
                  how={isFixed ? 'Set by hand' : how(key)}
                  aside={
                    canEdit &&
                    isFixed && (
                      <IconButton
                        icon={RotateCcw}
                        label="Work out again"
                        size="icon-sm"
                        onClick={() => fix(key, undefined)}
                      />
                    )
                  }
                >
                  {canEdit ? (
                    <NumericInput
                      aria-label={deductionLabels[key]}
                      currency={run.currency}
                      className="w-32"
                      placeholder="0"
                      value={fixed[key] ?? amountText(figures[key])}
                      onChange={(text) => fix(key, text)}
                    />
                  ) : (
                    money(figures[key])
                  )}
                </PayslipRow>
              )
            })}
            {(canEdit || line.other_deductions > 0) && (
              <PayslipRow
                label="Other"
                how={canEdit ? 'Such as an advance that is paid back' : undefined}
              >
                {canEdit
                  ? input('other_deductions', 'Other deductions')
                  : money(line.other_deductions)}
              </PayslipRow>
            )}
          </PayslipGroup>
          {(canEdit || line.untaxed_pay > 0) && (
            <PayslipGroup title="Not taxed">
              <PayslipRow label={untaxedLabel}>
                {canEdit ? input('untaxed_pay', untaxedLabel) : money(line.untaxed_pay)}
              </PayslipRow>
            </PayslipGroup>
          )}
          <div className="flex items-center justify-between rounded-lg bg-accent px-3 py-2.5 font-semibold text-base">
            <span>Net pay</span>
            <span
              className={cn('tabular-nums', figures.net_pay < 0 && 'text-destructive')}
              aria-live="polite"
            >
              {money(figures.net_pay)}
            </span>
          </div>
          {(employer.length > 0 || canEdit || line.benefits > 0) && (
            <PayslipGroup title="Paid by the company on top">
              {employer.map((key) => (
                <PayslipRow key={key} label={employerLabels[key]} how={how(key)}>
                  {money(figures[key])}
                </PayslipRow>
              ))}
              {(canEdit || line.benefits > 0) && (
                <PayslipRow label="Benefits in kind" how="Noted here, not paid out or booked">
                  {canEdit ? input('benefits', 'Benefits in kind') : money(line.benefits)}
                </PayslipRow>
              )}
            </PayslipGroup>
          )}
        </DialogBody>
        <DialogFooter>
          <div className="mr-auto flex gap-1">
            <IconButton
              icon={ChevronUp}
              label="Previous payslip"
              disabled={!previous}
              onClick={() => go(previous)}
            />
            <IconButton
              icon={ChevronDown}
              label="Next payslip"
              disabled={!next}
              onClick={() => go(next)}
            />
          </div>
          <Button type="submit">
            {isChanged ? (next ? 'Save and next' : 'Save') : next ? 'Next' : 'Done'}
          </Button>
        </DialogFooter>
      </Form>
    </Sheet>
  )
}
