/*
 * Shows the active round and its company as two lists of labels and values, then what was deleted,
 * then the buttons to edit or delete. Both lists are prepared as pairs and drawn by one helper,
 * which puts a dash where a value is missing. Editing is handed to the desk with the round, while
 * deletion is confirmed and carried out here.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { useDesk } from '../frame/desk.ts'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { DeletedOfRound } from './DeletedOfRound.tsx'

/** The round in front, and what letters and scores say of its company. */
export default function RoundSettings() {
  const { activeRound, canEdit, isSample, removeRound, setActiveRound } = useFundraiseState()
  const { ask } = useDesk()
  const { money } = useMoney()
  const { day } = useNotation()
  const { details } = activeRound
  // Tests for undefined and not for falsiness, so an amount of 0 is still formatted as money,
  // while one that was never entered ends up as a dash.
  const amount = (value: number | undefined) => (value === undefined ? undefined : money(value))
  // A date is formatted only if there is one; otherwise the missing value itself passes through
  // the && and the list shows a dash.
  const facts: [string, string | undefined][] = [
    ['Name', activeRound.name],
    ['Type', activeRound.type],
    ['Target', money(activeRound.targetAmount)],
    ['Pre-money valuation', amount(activeRound.preMoneyValuation)],
    ['Began', activeRound.startDate && day(activeRound.startDate)],
    ['Should close', activeRound.targetCloseDate && day(activeRound.targetCloseDate)],
  ]
  // Details may be missing one by one. Sectors of ['Health', 'Energy'] become 'Health, Energy'; no
  // sectors give undefined and an empty list gives an empty text, and both are drawn as a dash.
  const company: [string, string | undefined][] = [
    ['Company', details.company],
    ['What it does', details.tagline],
    ['Sectors', details.sectors?.join(', ')],
    ['Newest milestone', details.milestone],
    ['Recurring revenue of a year', amount(details.arr)],
    ['Cash', amount(details.cash)],
    ['Spent each month', amount(details.burn)],
  ]
  // The label is the key, so it must be unique within one list. The || catches an empty text as
  // well as undefined.
  const list = (rows: typeof facts) =>
    rows.map(([label, value]) => (
      <p key={label} className="flex flex-wrap justify-between gap-x-6">
        <span className="text-muted-foreground">{label}</span>
        <span className="wrap-anywhere tabular-nums">{value || '—'}</span>
      </p>
    ))
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete “${activeRound.name}”?`,
      description: 'With its investors and letters. It can be brought back here for 30 days.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    // Turning the dialog down leaves the round and the choice of round untouched.
    if (!agreed) return
    // Both steps use the round of the render in which the button was pressed, which is the one the
    // dialog named. After the removal the choice is cleared, so that the deleted id does not
    // remain the chosen one.
    removeRound(activeRound.id)
    setActiveRound('')
  }
  // DeletedOfRound stands outside the canEdit block because it makes that check itself. A sample
  // can be edited by whoever may edit, but has no button to delete it.
  return (
    <>
      <SettingList title="The round">{list(facts)}</SettingList>
      <SettingList title="The company">{list(company)}</SettingList>
      <DeletedOfRound />
      {canEdit && (
        <div className="mt-4 flex gap-2">
          <Button onClick={() => ask({ kind: 'round', round: activeRound })}>Edit</Button>
          {!isSample && (
            <Button variant="ghost" className="text-destructive" onClick={remove}>
              Delete round
            </Button>
          )}
        </div>
      )}
    </>
  )
}
