/*
 * Checks a campaign and lets someone send it now or schedule it. The check supplies the number of
 * recipients, the daily limit and whatever blocks the sending; most of the other values are worked
 * out from it and from the campaign on each render. A gap or a lack of recipients replaces the
 * whole content and keeps the form from being submitted, while the other notices only warn.
 * Submitting ends in startCampaign, with a time if one was chosen.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { namesIn } from '#lib/fillIn.ts'
import { readBlocks } from '#lib/marketing/emailBlocks.ts'
import { linkOf } from '#lib/marketing/emailHtml.ts'
import { readTest } from '#lib/marketing/subjectTest.ts'
import { daysToSend } from '#lib/marketing/warmUp.ts'
import { readerFields } from '../audiences/importReaders.ts'
import { type Domain, domains, plans } from '../domains/domains.ts'
import { type Campaign, checkOf, startCampaign, useMailState } from '../records/campaigns.ts'
import { customFields } from '../records/content.ts'

/** How many will get it and what is still missing, before anything leaves. */
export function SendDialog({ campaign, onClose }: { campaign: Campaign; onClose: () => void }) {
  const { open } = useFrame()
  const check = useQuery(checkOf(campaign))
  const { data: mail } = useMailState()
  // Stays at "now" for a campaign that was sent before, because the control that changes it is
  // hidden once sent_at is set.
  const [when, setWhen] = useState<'now' | 'later'>('now')
  const [time, setTime] = useState('')
  // Matches nothing that has a domain name until the check has loaded, so the warm-up values below
  // start out without a domain.
  const isOurs = (each: Domain) => each.domain === check.data?.domain
  // What the check reports comes before what the mail state lacks. With || an empty text counts as
  // no gap and falls through to the second.
  const gap = check.data?.gap || mail?.missing
  // Falls back to 0 while the check is loading, which is why canSubmit also asks for check.data
  // itself.
  const recipients = check.data?.recipients ?? 0
  const custom = customFields.useList(campaign.workspace_id)
  // Names that may stand in a placeholder: the fields of a reader, the workspace's custom fields
  // and two that are added by hand. A name that is missing here brings up the warning about empty
  // placeholders.
  const known = [
    ...readerFields.map(({ key }) => key as string),
    ...custom.rows.map(({ name }) => name),
    'company',
    'suite_url',
  ]
  // Waits for the custom fields, since until they have loaded each of them would be reported as
  // unknown. The content is searched as JSON, which covers the text of all blocks at once, and the
  // line breaks keep a placeholder from forming across subject, preheader and content.
  const unknown = custom.query.data
    ? namesIn(
        [campaign.subject, campaign.preheader, JSON.stringify(campaign.content)].join('\n'),
      ).filter((name) => !known.includes(name))
    : []
  // One button whose address linkOf doesn't accept is enough for the warning. It doesn't block the
  // sending.
  const leadsNowhere = readBlocks(campaign.content).some(
    ({ type, content }) => type === 'button' && !linkOf(content.url),
  )

  // The fallback to 0 is for the calculation only. The notice about a paused warm-up looks at
  // check.data.per_day itself, so a missing limit isn't taken for a pause.
  const perDay = check.data?.per_day ?? 0
  const domain = domains.useList(campaign.workspace_id).rows.find(isOurs)
  const { rows: warmups } = plans.useList(campaign.workspace_id)
  // Undefined when the domain isn't found or has no matching plan, and daysToSend is then called
  // without one.
  const plan = domain && warmups.find(({ id }) => id === domain.plan_id)
  const sentToday = check.data?.sent_today ?? 0
  // A copy of the domain whose limit is what is left for today. With 500 a day and 120 sent, 380
  // remain; with 600 sent, Math.max makes it 0 instead of -100.
  const today = domain && { ...domain, daily_send_limit: Math.max(0, perDay - sentToday) }
  // A limit of 0 skips the estimate and gives 1, so the notice about several days stays hidden and
  // the one about the pause can speak alone.
  const days = today && perDay > 0 ? daysToSend(recipients, today, plan) : 1
  // The notice adds 1 to the subjects that are filled in, so two of them read as "one of 3 subject
  // lines".
  const tested = readTest(campaign.ab_config)

  // Returns an object keyed by the field's name when the time is wrong, and nothing when the
  // campaign was started.
  const send = async () => {
    // A date and time without a zone is read in the browser's own time zone, so it means the clock
    // of whoever schedules.
    const at = when === 'later' ? new Date(time) : undefined
    // Written as "not later" because an unreadable time gives NaN, for which every comparison is
    // false; "<=" would let it pass. The check runs on submit, so a time that passed while the
    // dialog stood open is caught too.
    if (at && !(at.getTime() > Date.now())) return { time: 'Choose a time that lies ahead.' }
    await startCampaign(campaign.id, at)
  }
  return (
    <FormDialog
      title={`Send “${campaign.name}”`}
      size="sm"
      submitLabel={when === 'now' ? `Send to ${counted(recipients, 'reader')}` : 'Schedule'}
      canSubmit={
        check.data !== undefined && !gap && recipients > 0 && (when === 'now' || Boolean(time))
      }
      onSubmit={send}
      onClose={onClose}
    >
      <QueryView query={check} failure="The campaign could not be checked.">
        {() =>
          gap ? (
            <Notice tone="warning">{gap}</Notice>
          ) : recipients === 0 ? (
            <Notice tone="warning">No reader of this list can be reached.</Notice>
          ) : (
            <>
              <p>
                {counted(recipients, 'reader')} will get it. Whoever{' '}
                {campaign.sent_at && 'got it before, '}left or can’t be reached is left out already.
              </p>
              {unknown.length > 0 && (
                <Notice tone="warning">
                  No reader has {unknown.map((name) => `{{${name}}}`).join(' or ')}: it stays empty
                  in every email.
                </Notice>
              )}
              {check.data?.unproven_sender && (
                <Notice
                  tone="warning"
                  title="It comes from this server’s own address"
                  actions={
                    <Button variant="ghost" size="sm" onClick={() => open('settings/senders')}>
                      Verify it
                    </Button>
                  }
                >
                  Nobody has verified {check.data.unproven_sender} yet, so it only gets the answers.
                </Notice>
              )}
              {days > 1 && (
                <Notice title={`This takes about ${counted(days, 'day')}`}>
                  {check.data?.domain} sends {writeFigure(perDay)} mails today, while it is warmed
                  up
                  {sentToday > 0 && `, and ${writeFigure(sentToday)} are out already`}. Your keenest
                  readers come first.
                </Notice>
              )}
              {check.data?.per_day === 0 && (
                <Notice tone="warning" title="This will wait">
                  The warm-up of {check.data.domain} is paused. It goes out once that goes on.
                </Notice>
              )}
              {tested.is_on && (
                <Notice>
                  {tested.sample_percent}% get one of {tested.subjects.filter(Boolean).length + 1}{' '}
                  subject lines. After {counted(tested.hours, 'hour')}, the better one goes to
                  everybody else.
                  {mail &&
                    !mail.countsOpens &&
                    ' Opens aren’t counted here, so the first one will.'}
                </Notice>
              )}
              {leadsNowhere && (
                <Notice tone="warning">A button of this email has no link yet.</Notice>
              )}
              {mail && !mail.countsOpens && (
                <Notice>
                  This server has no public address, so opens and clicks won’t be counted.
                </Notice>
              )}
              {!campaign.sent_at && (
                <SegmentedControl
                  label="When"
                  value={when}
                  onValueChange={setWhen}
                  options={[
                    { value: 'now', label: 'Now' },
                    { value: 'later', label: 'At a time' },
                  ]}
                />
              )}
              {when === 'later' && (
                <Field label="Day and time" name="time">
                  <Input type="datetime-local" value={time} onValueChange={setTime} />
                </Field>
              )}
            </>
          )
        }
      </QueryView>
    </FormDialog>
  )
}
