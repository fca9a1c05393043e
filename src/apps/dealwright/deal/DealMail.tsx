/*
 * Writes e-mail to a deal’s contact and shows what became of the mail sent before. DealMail holds
 * a counter that joins its two halves: the follow-up button in Sent raises it, and Composer
 * answers by offering a starter text and taking the focus. Composer keeps a stored draft, checks
 * it, fills in the merge fields and sends it through a server function. Sent reads the deal’s
 * mails and engagement, and derives the pulse and the warning about a quiet customer from them.
 * Sample deals get a notice in place of all this.
 */
import { useQuery } from '@tanstack/react-query'
import { MailOpen, MousePointerClick, Reply } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { write } from '#core/data/write.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { offerUndo } from '#core/live/offerUndo.ts'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeDay } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import type { Activity, Deal, Stage } from '#lib/deals/deal.ts'
import { computeDealEngagementScore, computeEngagementDecay } from '#lib/deals/engagement.ts'
import {
  type EmailTemplate,
  emailMergeFields,
  fillMergeFields,
  mergeFieldProblem,
  starterEmailTemplates,
} from '#lib/deals/mergeFields.ts'
import { isEmail } from '#lib/email.ts'
import { readObject, readText } from '#lib/read.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { dealEngagement, dealSends } from '../parts/emailSends.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { EngagementFigures } from './EngagementFigures.tsx'
import { MailSeriesSection } from './MailSeriesSection.tsx'
import { suppressionOf } from './suppression.ts'

interface DealMailProps {
  deal: Deal
  stages: readonly Stage[]
  activities: readonly Activity[]
}

/** Writing to the customer, and what became of it. */
export function DealMail({ deal, stages, activities }: DealMailProps) {
  const { canEdit, isSample } = useCrm()
  // A counter and not a flag, so that each request is a change the effect in Composer can see: a
  // second click goes from 1 to 2, where a flag would stay true. 0 means that nobody has asked
  // yet.
  const [followed, setFollowed] = useState(0)
  return (
    <div className="flex flex-col gap-5 pt-4">
      {isSample ? (
        <Notice title="Samples get no mail">Sign in to write to your own customers.</Notice>
      ) : (
        <>
          {canEdit && <Composer deal={deal} stages={stages} followed={followed} />}
          {canEdit && <MailSeriesSection deal={deal} stages={stages} activities={activities} />}
          <Sent
            deal={deal}
            activities={activities}
            onFollowUp={canEdit ? () => setFollowed(followed + 1) : undefined}
          />
        </>
      )}
    </div>
  )
}

interface ComposerProps extends Pick<DealMailProps, 'deal' | 'stages'> {
  /** How often somebody asked to follow up. */
  followed: number
}

/**
 * Merge fields are filled in twice: in a template when it is taken, and in the whole letter when
 * it is sent. The second pass is for fields that were typed by hand, which stay visible as fields
 * in the draft until then.
 */
function Composer({ deal, stages, followed }: ComposerProps) {
  const { workspaceId = '', settings, userId } = useCrm()
  const money = useMoney()
  const sender = useColleagues().find((each) => each.userId === userId)?.name ?? ''
  // An empty list in the settings counts as no templates, and the starters step in.
  const templates = settings.emailTemplates.length ? settings.emailTemplates : starterEmailTemplates
  const [to, setTo] = useState(deal.contactEmail)
  // Half a letter is there again after a look elsewhere.
  const [draft, setDraft] = useStoredValue(`dealwright-mail-${userId}-${deal.id}`, (stored) => ({
    subject: readText(readObject(stored).subject, ''),
    text: readText(readObject(stored).text, ''),
  }))
  const { subject, text } = draft
  const [templateId, setTemplateId] = useState<string | null>(null)
  // Looks up the trimmed address, the same form that send uses, and follows what is typed in the
  // field. Any data found shows the warning and disables the button.
  const suppression = useQuery(suppressionOf(workspaceId, to.trim()))
  // The day is read at the moment of filling, so a letter left overnight gets the day of sending
  // for fields still open in it.
  const fill = (written: string) =>
    fillMergeFields(written, { deal, stages, sender, today: localToday(), money, writeDay })

  // Puts a filled template in place of the draft. If there was a text, it can be brought back; one
  // of nothing but spaces is replaced without asking.
  const take = (template: EmailTemplate) => {
    setTemplateId(template.id)
    setDraft({ subject: fill(template.subject), text: fill(template.body) })
    if (text.trim()) {
      // Here draft is still the one from before the change above, as state stays fixed within a
      // render. Undo thus returns the subject along with the text.
      offerUndo(`“${template.name}” took the place of your text`, () => setDraft(draft))
    }
  }
  const words = useRef<HTMLTextAreaElement>(null)
  // Lets the effect below depend on followed alone and still reach the current text. With take and
  // text among its dependencies it would run at each keystroke after a follow-up, and would put
  // the template back as soon as somebody emptied the text.
  const latest = useRef({ take, text })
  latest.current = { take, text }
  useEffect(() => {
    // Effects also run on mounting, when nobody has asked for anything: without this the composer
    // would fill itself and take the focus.
    if (followed === 0) return
    // Half a letter is gone on with.
    if (!latest.current.text.trim()) latest.current.take(starterEmailTemplates[0]!)
    // Happens whether or not the template was taken, so a click on the follow-up button leads to
    // the text in both cases.
    words.current?.focus()
  }, [followed])

  // Returns the first problem as an object whose key is the name of the field it belongs to: to,
  // subject or text. These must match the names given to the fields in the form below. Nothing is
  // sent until all checks have passed.
  const send = async () => {
    const address = to.trim()
    if (!isEmail(address)) return { to: 'This is no e-mail address.' }
    if (!subject.trim()) return { subject: 'Subject is required' }
    // Checked as written, before filling, and with the subject and the text as one string. A
    // problem in either is told at the text.
    const problem = mergeFieldProblem(`${subject} ${text}`)
    if (problem) return { text: problem }
    await write({
      run: () =>
        callFunction('dealwright-send-email', {
          workspaceId,
          dealId: deal.id,
          toEmail: address,
          toName: deal.contactName || undefined,
          subject: fill(subject),
          bodyText: fill(text),
          templateName: templates.find(({ id }) => id === templateId)?.name,
        }),
      changes: ['dealwright_email_sends', 'dealwright_activities'],
      success: 'Email sent successfully',
      failure: 'Failed to send email',
    })
    // Reached only once write has resolved. If it rejects, the letter stays in the draft.
    setDraft({ subject: '', text: '' })
    setTemplateId(null)
  }

  return (
    <Form onSubmit={send} aria-label="New e-mail" className="flex flex-col gap-3">
      <Field label="To" name="to">
        <Input type="email" value={to} onChange={({ target }) => setTo(target.value)} />
      </Field>
      {suppression.data && (
        <Notice tone="warning">
          This address can’t be written to: its mail came back, or its owner asked for no more.
        </Notice>
      )}
      <Field label="Template">
        <Select
          value={templateId}
          placeholder="Without a template"
          onValueChange={(id) => {
            const template = templates.find((each) => each.id === id)
            // Choosing no template only changes the choice; the words already written stay.
            if (template) take(template)
            else setTemplateId(id)
          }}
          options={templates.map(({ id, name }) => ({ value: id, label: name }))}
        />
      </Field>
      <Field label="Subject" name="subject">
        <Input
          value={subject}
          onChange={({ target }) => setDraft({ ...draft, subject: target.value })}
        />
      </Field>
      <Field
        label="Text"
        name="text"
        help={`Fields such as ${emailMergeFields[8].key} are filled in when it is sent.`}
      >
        <Textarea
          ref={words}
          rows={8}
          value={text}
          onChange={({ target }) => setDraft({ ...draft, text: target.value })}
        />
      </Field>
      <Button type="submit" size="sm" className="w-fit" disabled={Boolean(suppression.data)}>
        Send
      </Button>
    </Form>
  )
}

/**
 * Words for the states worth telling. A status that is not listed here gives undefined, and the
 * row then shows no state. The error of a send, if it has one, becomes the tooltip of these words.
 */
const states: Record<string, string | undefined> = {
  waiting: 'On its way',
  failed: 'Not delivered',
  bounced: 'Came back',
  dropped: 'Not sent',
  uncertain: 'Perhaps not delivered',
}

interface SentProps extends Pick<DealMailProps, 'deal' | 'activities'> {
  /**
   * Undefined for those who may not edit: they still see the warning, but without its button.
   */
  onFollowUp: (() => void) | undefined
}

function Sent({ deal, activities, onFollowUp }: SentProps) {
  const query = useQuery(dealSends(deal.id, true))
  // Turns null into undefined, so that a missing engagement has one form in the calculations and
  // in the check below.
  const engagement = useQuery(dealEngagement(deal.id, true)).data ?? undefined
  useLiveRows(['dealwright_email_sends'], 'deal_id', deal.id)
  const now = new Date()
  // An empty list until the query has data, so that the figures below can be worked out on each
  // render. They are shown only inside QueryView, next to the list it hands over.
  const sends = query.data ?? []
  const pulse = computeDealEngagementScore(deal, activities, engagement, sends)
  const decay = computeEngagementDecay(engagement, sends)
  // Null opens means not counted, while 0 means counted and never opened. Opens of null and 0 give
  // true; null and null give false. In that case the warning about a quiet customer is held back,
  // since silence proves nothing there, and a note says why opens are missing.
  const countsOpens = sends.some(({ opens }) => opens !== null)
  return (
    <section className="flex flex-col gap-2">
      <h2 className="font-medium">Email Activity ({sends.length})</h2>
      <QueryView
        query={query}
        failure="The e-mails could not be loaded."
        empty={
          <p className="text-muted-foreground">
            Send an e-mail to see here when your customer reads it.
          </p>
        }
      >
        {(list) => (
          <>
            {engagement && <EngagementFigures engagement={engagement} sends={list} />}
            <p className="text-muted-foreground">
              The deal’s pulse: {pulse.label} ({pulse.score}/100), {pulse.trend}
            </p>
            {countsOpens && decay.level !== 'active' && (
              <Notice
                tone="warning"
                title="Your customer has gone quiet"
                actions={
                  onFollowUp && (
                    <Button size="sm" variant="outline" onClick={onFollowUp}>
                      Send Follow-up
                    </Button>
                  )
                }
              >
                {decay.suggestion}
              </Notice>
            )}
            <ul className="flex flex-col divide-y">
              {list.map((send) => (
                <li key={send.id} className="flex flex-col gap-0.5 py-2">
                  <span className="flex items-baseline gap-2">
                    <span className="min-w-0 flex-1 truncate font-medium">{send.subject}</span>
                    <span className="text-muted-foreground text-xs">
                      {timeAgo(send.sentAt, now)}
                    </span>
                  </span>
                  <span className="flex flex-wrap items-center gap-3 text-muted-foreground text-xs">
                    <span className="truncate">{send.toEmail}</span>
                    {states[send.status] && (
                      <span title={send.error ?? undefined} className="text-warning">
                        {states[send.status]}
                      </span>
                    )}
                    {send.opens !== null && (
                      <span className="flex items-center gap-1" title="Opens">
                        <MailOpen aria-label="Opens" className="size-3" /> {send.opens}
                      </span>
                    )}
                    {send.clicks !== null && (
                      <span className="flex items-center gap-1" title="Clicks">
                        <MousePointerClick aria-label="Clicks" className="size-3" /> {send.clicks}
                      </span>
                    )}
                    {Boolean(send.replies) && (
                      <span className="flex items-center gap-1 text-success">
                        <Reply aria-hidden className="size-3" /> Answered
                      </span>
                    )}
                  </span>
                </li>
              ))}
            </ul>
            {!countsOpens && list.length > 0 && (
              <p className="text-muted-foreground text-xs">
                Opens can’t be counted: this server has no public address.
              </p>
            )}
          </>
        )}
      </QueryView>
    </section>
  )
}
