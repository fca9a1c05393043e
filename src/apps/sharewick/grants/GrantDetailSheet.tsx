import { DoorOpen, FileText, Pencil, Signature } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { DialogBody, DialogFooter, Sheet } from '#core/ui/Dialog.tsx'
import { Section } from '#core/ui/Page.tsx'
import type { Day } from '#lib/day.ts'
import { grantTypeOf, isClosed, isOutstanding, isStockAward } from '#lib/grants/grant.ts'
import { buildJourneyMilestones, computeEquityLevel } from '#lib/grants/journey.ts'
import { exercisableShares, lastDayOf } from '#lib/grants/leaving.ts'
import { grantVesting, nextVestOf } from '#lib/grants/vesting.ts'
import { readGrantNotes } from '#lib/notes/grantNotes.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { Fact, Facts } from '../parts/Facts.tsx'
import { Signatures } from '../parts/Signatures.tsx'
import { useCapTable } from '../parts/useCapTable.ts'
import { useFigures } from '../parts/useFigures.ts'
import { ContributionCreditsPanel } from './credits/ContributionCreditsPanel.tsx'
import { EarlyVests } from './EarlyVests.tsx'
import { GrantStatus } from './GrantStatus.tsx'
import { GrantTermsList } from './GrantTermsList.tsx'
import { generateGrantAgreementPdf, sendGrantAgreementEnvelope } from './grantAgreement.ts'
import { grantTypes } from './grantWords.ts'
import { EquityLevelCard } from './journey/EquityLevelCard.tsx'
import { JourneyMilestones } from './journey/JourneyMilestones.tsx'
import { NextVestCard } from './journey/NextVestCard.tsx'
import { VestingRing } from './journey/VestingRing.tsx'
import { PostTerminationExerciseBanner } from './PostTerminationExerciseBanner.tsx'
import type { TermedGrant } from './useGrantBook.ts'
import { VestingSchedule } from './VestingSchedule.tsx'

interface GrantDetailSheetProps {
  grant: TermedGrant
  today: Day
  onEdit: () => void
  onLeave: () => void
  onClose: () => void
}

/** One grant from offer to exercise, with its papers. */
export function GrantDetailSheet({
  grant,
  today,
  onEdit,
  onLeave,
  onClose,
}: GrantDetailSheetProps) {
  const { format, canEdit, restriction } = useEquity()
  const { formatPrice } = useFigures()
  const capTable = useCapTable().data?.table
  // Employees read their own rows only, which say nothing about the whole company.
  const fullyDilutedBase = restriction === 'employee' ? 0 : (capTable?.fullyDilutedShares ?? 0)
  const state = grantVesting(grant, today)
  const lastDay = lastDayOf(grant)
  const milestones = buildJourneyMilestones([grant], today)
  const type = grantTypes[grantTypeOf(grant)]
  const isOption = !isStockAward(grant)
  const notes = readGrantNotes(grant.notes)
  const count = format.formatNumber
  const canChange = canEdit && !grant.archived_at

  return (
    <Sheet
      open
      size="lg"
      onOpenChange={onClose}
      title={grant.recipient_name}
      description={[
        `${type?.label ?? 'Grant'} of ${format.formatDate(grant.grant_date)}`,
        grant.recipient_email,
      ]
        .filter(Boolean)
        .join(' · ')}
    >
      <DialogBody className="gap-6 pb-4 [&>*]:shrink-0">
        <PostTerminationExerciseBanner grant={grant} today={today} />
        <div className="flex flex-wrap items-center gap-6 max-sm:justify-center">
          <VestingRing
            progress={state.vestedShares / grant.shares_granted}
            vestedShares={state.vestedShares}
            totalShares={grant.shares_granted}
            size={152}
          />
          <Facts className="min-w-60 flex-1">
            <Fact label="Status">
              <GrantStatus grant={grant} today={today} />
            </Fact>
            <Fact label="Strike price">{isOption && formatPrice(grant.strike_price)}</Fact>
            <Fact label="Value when granted">
              {grant.grant_date_fmv && formatPrice(grant.grant_date_fmv)}
            </Fact>
            <Fact label="Exercised">{count(grant.shares_exercised)}</Fact>
            <Fact label="Exercisable now">
              {isOption && count(exercisableShares(grant, today))}
            </Fact>
            <Fact label="Exercise until">{isOption && lastDay && format.formatDate(lastDay)}</Fact>
          </Facts>
          <div className="flex w-52 shrink-0 flex-col gap-3 max-sm:w-full">
            <NextVestCard
              next={nextVestOf([grant], today)}
              formatNumber={count}
              formatDate={format.formatDate}
            />
            {!isClosed(grant) && (
              <EquityLevelCard
                score={computeEquityLevel([grant], today)}
                milestonesAchieved={milestones.filter(({ achieved }) => achieved).length}
                milestonesTotal={milestones.length}
              />
            )}
          </div>
        </div>
        <JourneyMilestones milestones={milestones} formatDate={format.formatDate} />
        <GrantTermsList terms={grant.terms} notes={notes.text} />
        <ContributionCreditsPanel
          grant={grant}
          fullyDilutedBase={fullyDilutedBase}
          formatShares={count}
        />
        <Signatures title="Agreement" of={{ grant_id: grant.id }} />
        <Section title="Vesting schedule">
          <VestingSchedule grant={grant} today={today} />
          <EarlyVests grant={grant} today={today} canChange={canChange && isOutstanding(grant)} />
        </Section>
      </DialogBody>
      <DialogFooter className="flex-wrap border-t">
        {canEdit && isOutstanding(grant) && (
          <Button variant="ghost" className="mr-auto" onClick={onLeave}>
            <DoorOpen aria-hidden />
            {grant.termination_date ? 'Change last day' : 'Record leaving'}
          </Button>
        )}
        <Button variant="outline" onClick={() => generateGrantAgreementPdf(grant.id)}>
          <FileText aria-hidden />
          Agreement
        </Button>
        {canChange && (
          <>
            <Button variant="outline" onClick={() => sendGrantAgreementEnvelope(grant.id)}>
              <Signature aria-hidden />
              Send for signature
            </Button>
            <Button onClick={onEdit}>
              <Pencil aria-hidden />
              Edit
            </Button>
          </>
        )}
      </DialogFooter>
    </Sheet>
  )
}
