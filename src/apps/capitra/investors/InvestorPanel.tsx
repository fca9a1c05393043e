/*
 * Shows the selected investor in a side pane with three tabs: the next step, the facts and the
 * history. Everything is read from the fundraise state, and small changes are written straight
 * back through updateInvestor. Larger ones, such as letters, activities and the full form, are
 * asked of the desk, which has to be provided above. Without the right to edit, the buttons are
 * gone and the fields are locked, but all content stays readable.
 */
import { Ban, Banknote, CalendarPlus, Handshake, Mail, Pencil, Trash2, Undo2 } from 'lucide-react'
import { SidePane } from '#core/frame/SidePane.tsx'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { computeFollowUpDecay, factsOf } from '#lib/fundraising/followUps.ts'
import { computeInvestorPriority } from '#lib/fundraising/priority.ts'
import { type FundraiseInvestor, investorTypeLabel } from '#lib/fundraising/records.ts'
import { useDesk } from '../frame/desk.ts'
import { ActivityList } from '../parts/ActivityList.tsx'
import { ScoreBar } from '../parts/marks.tsx'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { stageChoices, warmthChoices } from './investorFields.ts'

/** The investor that lies open beside the view: what to do next, and everything that is known. */
export default function InvestorPanel() {
  // The selection alone opens and closes the pane: setting it to undefined, as the close button
  // does, renders nothing here.
  const { selectedInvestor } = useFundraiseState()
  // The key makes React build the pane anew for another investor. Without it, a half-written note
  // or reason and the open tab could carry over from one investor to the next.
  return selectedInvestor && <OpenInvestor key={selectedInvestor.id} investor={selectedInvestor} />
}

function OpenInvestor({ investor }: { investor: FundraiseInvestor }) {
  const state = useFundraiseState()
  const { canEdit, updateInvestor, setSelectedInvestorId } = state
  const { ask } = useDesk()
  const { id, name, firm, title, passedOn } = investor
  // Fills the history and its count in the tab. Planned meetings are gathered separately below and
  // get a heading of their own.
  const activities = state.activitiesOf(id)
  // Only scheduled meetings of this investor. When there are none, both headings vanish and the
  // history stands alone.
  const toCome = state.meetings.filter(
    (meeting) => meeting.investorId === id && meeting.status === 'scheduled',
  )
  // Sends the id with only the fields that changed. Bringing somebody back into the round passes
  // passedOn and passReason as undefined, so that the old reason doesn't outlive the refusal;
  // saying no sets only the day.
  const set = (changed: Partial<FundraiseInvestor>) => updateInvestor({ id, ...changed })

  // Commitment and wire open the same activity dialog as the plain log button, only with the type
  // already set, so that money enters by way of an activity. Writing opens a letter to this one
  // investor.
  return (
    <SidePane
      label={name}
      onClose={() => setSelectedInvestorId(undefined)}
      head={
        <>
          <div className="min-w-0 flex-1">
            <h2 className="truncate font-semibold">{name}</h2>
            <p className="truncate text-muted-foreground text-xs">
              {[title, firm].filter(Boolean).join(', ') || investorTypeLabel(investor.type)}
            </p>
          </div>
          {canEdit && (
            <IconButton
              icon={Pencil}
              label="Edit"
              onClick={() => ask({ kind: 'investor', investor })}
            />
          )}
        </>
      }
      foot={
        canEdit && (
          <>
            <Button size="sm" onClick={() => ask({ kind: 'letter', investorIds: [id] })}>
              <Mail aria-hidden /> Write
            </Button>
            <Button
              size="sm"
              variant="outline"
              onClick={() => ask({ kind: 'activity', investorId: id })}
            >
              <CalendarPlus aria-hidden /> Log
            </Button>
            <IconButton
              icon={Handshake}
              size="icon-sm"
              label="Record a commitment"
              onClick={() => ask({ kind: 'activity', investorId: id, type: 'commitment' })}
            />
            <IconButton
              icon={Banknote}
              size="icon-sm"
              label="Record a wire"
              onClick={() => ask({ kind: 'activity', investorId: id, type: 'wire_received' })}
            />
            <IconButton
              icon={passedOn ? Undo2 : Ban}
              size="icon-sm"
              label={passedOn ? 'Back into the round' : 'They said no'}
              className="ml-auto"
              onClick={() =>
                set(
                  passedOn
                    ? { passedOn: undefined, passReason: undefined }
                    : { passedOn: state.today },
                )
              }
            />
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label="Delete"
              className="text-destructive"
              onClick={() => {
                // The pane closes before the investor is removed, so the selection doesn't point
                // to somebody who is gone.
                setSelectedInvestorId(undefined)
                state.removeInvestors([id])
              }}
            />
          </>
        )
      }
    >
      {passedOn && <PassedNotice investor={investor} />}
      <div className="grid grid-cols-2 gap-3">
        <Field label="Stage" disabled={!canEdit}>
          <Select
            value={investor.stage}
            disabled={!canEdit}
            onValueChange={(stage) => set({ stage })}
            options={stageChoices.map(({ value, label }) => ({ value, label }))}
          />
        </Field>
        <Field label="Warmth" disabled={!canEdit}>
          <Select
            value={investor.warmth}
            disabled={!canEdit}
            onValueChange={(warmth) => set({ warmth })}
            options={warmthChoices.map(({ value, label }) => ({ value, label }))}
          />
        </Field>
      </div>
      <Tabs
        label="About the investor"
        tabs={[
          { value: 'next', label: 'Next' },
          { value: 'facts', label: 'Facts' },
          { value: 'history', label: `History (${activities.length})` },
        ]}
      >
        <TabPanel value="next">
          <NextStep investor={investor} />
        </TabPanel>
        <TabPanel value="facts">
          <Facts investor={investor} />
        </TabPanel>
        <TabPanel value="history">
          {toCome.length > 0 && (
            <>
              <h3 className="pt-3 font-medium text-xs">To come</h3>
              <ActivityList
                activities={toCome}
                hasNames={false}
                onOpen={canEdit ? (activity) => ask({ kind: 'activity', activity }) : undefined}
              />
              <h3 className="pt-3 font-medium text-xs">So far</h3>
            </>
          )}
          <ActivityList
            activities={activities}
            hasNames={false}
            onOpen={canEdit ? (activity) => ask({ kind: 'activity', activity }) : undefined}
          />
        </TabPanel>
      </Tabs>
    </SidePane>
  )
}

/**
 * Rendered only while passedOn is set, so the fallback for the day merely satisfies the type.
 */
function PassedNotice({ investor }: { investor: FundraiseInvestor }) {
  const { canEdit, updateInvestor } = useFundraiseState()
  const { day } = useNotation()
  // The draft starts from the stored reason, and its save sends the reason alone, without touching
  // the day of the refusal.
  const reason = useDraft(investor.passReason ?? '', (passReason) =>
    updateInvestor({ id: investor.id, passReason }),
  )
  return (
    <Notice title={`Said no on ${day(investor.passedOn ?? '')}`}>
      <Input
        {...reason}
        readOnly={!canEdit}
        aria-label="Why they said no"
        placeholder="Why? It counts in the retrospective."
        className="mt-1"
      />
    </Notice>
  )
}

/**
 * Works out advice from the investor, their activities and the present moment, and stores none of
 * it. Any change to one of these shows in the score and the suggested letter with the next render.
 */
function NextStep({ investor }: { investor: FundraiseInvestor }) {
  const { activitiesOf, now, activeRound, canEdit, updateInvestor } = useFundraiseState()
  const { ask } = useDesk()
  // Score and decay are given the same activities and the same moment, so the two can't disagree
  // about what has happened so far.
  const own = activitiesOf(investor.id)
  // The five bars below show the parts of this score, and their limits add up to its 100: 25 + 20
  // + 20 + 20 + 15. A change to one weight in the computation needs the same change at its bar.
  const { total, priority, breakdown, suggestedAction } = computeInvestorPriority(
    investor,
    own,
    now,
  )
  // The reason is shown only while no follow-up date is set, as a date already answers when to
  // write. With a last contact 3 days back and no date, the line gives the reason and then "Last
  // contact 3 days ago."; at 0 days it says "today".
  const decay = computeFollowUpDecay(investor, own, now, factsOf(activeRound, now))
  // Clearing the follow-up date gives null, which is turned into undefined before it is stored.
  // The suggested letter is not sent from here: its text becomes the body of a letter dialog,
  // where it can still be changed.
  return (
    <div className="flex flex-col gap-4 pt-3">
      <div>
        <p className="font-medium">{suggestedAction}</p>
        <p className="text-muted-foreground text-xs">
          {investor.lastContactDate
            ? `${investor.nextFollowUpDate ? '' : `${decay.reason}. `}Last contact ${decay.daysSinceContact > 0 ? `${counted(decay.daysSinceContact, 'day')} ago` : 'today'}.`
            : 'Never contacted.'}
        </p>
      </div>
      <Field label="Next follow-up" disabled={!canEdit}>
        <DatePicker
          value={investor.nextFollowUpDate ?? null}
          disabled={!canEdit}
          onDone={(day) => updateInvestor({ id: investor.id, nextFollowUpDate: day ?? undefined })}
        />
      </Field>
      {decay.suggestedMessage && (
        <div className="flex flex-col items-start gap-2 rounded-md border bg-background p-3">
          <p className="whitespace-pre-wrap text-muted-foreground">{decay.suggestedMessage}</p>
          {canEdit && (
            <Button
              size="sm"
              variant="outline"
              onClick={() =>
                ask({
                  kind: 'letter',
                  investorIds: [investor.id],
                  body: decay.suggestedMessage,
                })
              }
            >
              <Mail aria-hidden /> Go on with this letter
            </Button>
          )}
        </div>
      )}
      <section className="flex flex-col gap-2.5">
        <h3 className="font-medium">
          Priority {Math.round(total)}
          <span className="font-normal text-muted-foreground"> of 100, {priority}</span>
        </h3>
        <ScoreBar label="Thesis fit" value={breakdown.thesisFit} max={25} />
        <ScoreBar label="Warmth" value={breakdown.warmth} max={20} />
        <ScoreBar label="Engagement" value={breakdown.engagement} max={20} />
        <ScoreBar label="Stage" value={breakdown.stageMomentum} max={20} />
        <ScoreBar label="Urgency" value={Math.round(breakdown.urgency)} max={15} />
      </section>
    </div>
  )
}

/**
 * Lists what is known and leaves out rows without a value, so a sparse investor gets a short list.
 * The notes below are the only part that can be changed here.
 */
function Facts({ investor }: { investor: FundraiseInvestor }) {
  const { canEdit, updateInvestor } = useFundraiseState()
  const { money } = useMoney()
  // The second value from the draft travels along under the same key as the text. When it is
  // undefined, no second argument is built at all, rather than an object with undefined notes.
  const notes = useDraft(investor.notes ?? '', (text, seen) =>
    updateInvestor(
      { id: investor.id, notes: text },
      seen === undefined ? undefined : { notes: seen },
    ),
  )
  // Either end of the range may be missing. Only a lower end of 50,000 reads as that sum "to any",
  // only an upper end as "up to" that sum, and with neither the row is dropped.
  const { checkSizeMin: low, checkSizeMax: high, email } = investor
  // A row is shown when its value is truthy. That is why numbers are tested against undefined and
  // then turned into text: a commitment or a score of 0 still appears, while empty lists join to
  // empty text and vanish. The labels serve as React keys and must stay unique.
  const facts: [string, React.ReactNode][] = [
    ['Committed', investor.committedAmount !== undefined && money(investor.committedAmount)],
    ['Wired', investor.wiredAmount !== undefined && money(investor.wiredAmount)],
    [
      'Usual check',
      (low !== undefined || high !== undefined) &&
        `${low === undefined ? 'up' : money(low)} to ${high === undefined ? 'any' : money(high)}`,
    ],
    ['Type', investorTypeLabel(investor.type)],
    [
      'E-mail',
      email && (
        <a href={`mailto:${email}`} className="underline underline-offset-2">
          {email}
        </a>
      ),
    ],
    ['Phone', investor.phone],
    ['Thesis fit', investor.thesisFitScore !== undefined && `${investor.thesisFitScore} of 100`],
    ['Introduced by', investor.introSource],
    ['Sectors', investor.sectorFocus.join(', ')],
    ['Portfolio', investor.portfolioCompanies.join(', ')],
    ['Tags', investor.tags.join(', ')],
  ]
  return (
    <div className="flex flex-col gap-4 pt-3">
      <dl className="grid grid-cols-[7rem_1fr] gap-x-3 gap-y-1.5">
        {facts.map(
          ([label, value]) =>
            value && (
              <div key={label} className="contents">
                <dt className="text-muted-foreground">{label}</dt>
                <dd className="wrap-anywhere min-w-0 tabular-nums">{value}</dd>
              </div>
            ),
        )}
      </dl>
      <Field label="Notes">
        <Textarea {...notes} readOnly={!canEdit} rows={6} />
      </Field>
    </div>
  )
}
