/*
 * Draws the mail panel of the console: how mail fares, the sender and event settings, and the
 * letters with their previews. The settings go through useSetting and SettingForm, which hand the
 * current values to the fields and take partial edits back, so nothing typed is stored before
 * Save. The delivery section reads three queries of its own: counts by status, the log, and the
 * state of the outside services. The letters section keeps the chosen template in local state and
 * mounts the preview dialog for as long as one is chosen. Labels, tones and the lists of events
 * and templates come from mailKinds.
 */
import { useQuery } from '@tanstack/react-query'
import DOMPurify from 'dompurify'
import { Mail } from 'lucide-react'
import { useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { sum } from '#lib/number.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { integrations } from '../parts/integrations.ts'
import { ListField } from '../parts/ListField.tsx'
import { SettingForm } from '../parts/SettingForm.tsx'
import { settingRules } from '../parts/settingRules.ts'
import { useSetting } from '../parts/useSetting.ts'
import {
  type MailStatus,
  mailCounts,
  mailEvents,
  mailLog,
  mailStatuses,
  previewed,
  templates,
} from './mailKinds.ts'

/** How the system writes to people, and what became of it. */
export default function MailPanel() {
  // The key has to be the same in both places: it names the row in app_settings as well as the
  // rule that gives the proposal and the checks. The values are in the form the fields need, so
  // rateLimitPerHour is text such as '100', not a number.
  const setting = useSetting('mail_settings', settingRules.mail_settings)
  // Each field passes edit only the part it changes. The switches share one array, notifEvents, so
  // a switch has to hand back the whole list: it drops its own entry and appends a new one.
  // Turning page_shared off in [page_shared on, weekly_digest off] gives [weekly_digest off,
  // page_shared off]. The order therefore carries no meaning, and entries are looked up by id. An
  // event without an entry shows its isOn from mailEvents, which is how an event added after the
  // last save gets a state.
  return (
    <div className="flex flex-col gap-8">
      <Delivery />
      <Section title="Sender and events">
        <SettingForm label="Mail" setting={setting}>
          {(values, edit) => (
            <>
              <SettingList>
                <Field layout="row" name="senderName" label="Sender’s name">
                  <Input
                    name="senderName"
                    value={values.senderName}
                    onValueChange={(senderName) => edit({ senderName })}
                  />
                </Field>
                <Field layout="row" name="replyTo" label="Answers go to">
                  <Input
                    name="replyTo"
                    value={values.replyTo}
                    onValueChange={(replyTo) => edit({ replyTo })}
                  />
                </Field>
                <Field
                  layout="row"
                  name="rateLimitPerHour"
                  label="Letters an hour"
                  help="Counts newsletters and what apps send. Codes, invitations and new passwords don’t wait."
                >
                  <Input
                    name="rateLimitPerHour"
                    inputMode="numeric"
                    className="w-24 text-right tabular-nums"
                    value={values.rateLimitPerHour}
                    onValueChange={(rateLimitPerHour) => edit({ rateLimitPerHour })}
                  />
                </Field>
                <ListField
                  name="blocklist"
                  label="Block list"
                  help="Addresses and domains, one a line. Nothing is sent to them, except that an administrator has set their password."
                  value={values.blocklist}
                  onChange={(blocklist) => edit({ blocklist })}
                />
              </SettingList>
              <SettingList title="Events">
                {mailEvents.map(({ id, label, description, isOn, isSent }) => (
                  <Field
                    key={id}
                    layout="row"
                    help={description}
                    label={
                      <span className="flex items-center gap-2">
                        {label} {!isSent && <Badge tone="outline">Not sent yet</Badge>}
                      </span>
                    }
                  >
                    <Switch
                      checked={values.notifEvents.find((each) => each.id === id)?.enabled ?? isOn}
                      onCheckedChange={(enabled) =>
                        edit({
                          notifEvents: [
                            ...values.notifEvents.filter((each) => each.id !== id),
                            { id, enabled },
                          ],
                        })
                      }
                    />
                  </Field>
                ))}
              </SettingList>
            </>
          )}
        </SettingForm>
      </Section>
      <Templates />
    </div>
  )
}

/**
 * Puts a warning about the mail server above the figures and the log. The three queries load and
 * fail apart from each other, so the log can show while the counts are still on their way. An
 * empty count is not treated as an empty view: isEmpty answers false, and the row of figures
 * stays.
 */
function Delivery() {
  const counts = useQuery(mailCounts)
  const log = useQuery(mailLog)
  // Taken once for each render, so that all rows of the log measure their age from the same
  // moment.
  const now = new Date()
  // While this loads, or when it fails, services is undefined and so is server. Neither notice
  // shows then, since both need a status that is known.
  const { data: services } = useQuery(integrations)
  // The service is found by its name, which has to match what check-integrations answers letter
  // for letter. Under another name the warnings would stay away without any error.
  const server = services?.integrations.find(({ name }) => name === 'Mail')
  return (
    <Section
      title="Delivery"
      description="All mail of the last 30 days by number, and the system’s own letters by name."
    >
      {server?.status === 'missing' && (
        <Notice tone="warning" title="No mail server is set up">
          Nothing leaves until whoever runs this server names one in its settings. What apps send
          waits until then.
        </Notice>
      )}
      {server?.status === 'failing' && (
        <Notice tone="warning" title="The mail server doesn’t answer">
          {server.detail}
        </Notice>
      )}
      <QueryView query={counts} isEmpty={() => false} failure="The mail could not be counted.">
        {(rows) => (
          <FigureRow>
            {(Object.keys(mailStatuses) as MailStatus[]).map((status) => {
              // Figures follow the keys of mailStatuses rather than the rows, so a status without
              // mail keeps its place in the row. A status that has no key there is counted in no
              // figure.
              const own = rows.filter((row) => row.status === status)
              // Several rows may have the same status, and their counts are added up: 3 and 4
              // under delivered show as 7. Number takes a count that comes as text as well, which
              // would otherwise be at risk of being joined instead of added.
              const total = sum(own.map(({ count }) => Number(count)))
              return (
                <Figure
                  key={status}
                  label={mailStatuses[status].label}
                  value={writeFigure(total)}
                />
              )
            })}
          </FigureRow>
        )}
      </QueryView>
      <DataTable
        label="Letters"
        rows={log.data}
        query={log}
        className="max-h-96"
        rowId={({ id }) => id}
        columns={[
          { id: 'to', header: 'To', minWidth: 180, cell: ({ recipient }) => recipient },
          { id: 'subject', header: 'Subject', minWidth: 200, cell: ({ subject }) => subject },
          {
            id: 'status',
            header: 'Status',
            width: 120,
            // The cast checks nothing at run time. A new status in admin_mail_log needs its entry
            // in mailStatuses first, because taking label and tone out of undefined throws while
            // the table is drawn.
            cell: ({ status, error }) => {
              const { label, tone } = mailStatuses[status as MailStatus]
              // The reason for a failure is the tooltip of the badge. Without an error, null
              // becomes undefined and the title attribute is left out.
              return (
                <span title={error ?? undefined}>
                  <StatusBadge tone={tone}>{label}</StatusBadge>
                </span>
              )
            },
          },
          {
            id: 'when',
            header: 'Sent',
            width: 130,
            cell: ({ created_at }) => timeAgo(created_at, now),
          },
        ]}
        empty={
          <EmptyState
            icon={Mail}
            title="Nothing sent yet"
            description="Invitations, welcomes and new passwords appear here."
          />
        }
      />
    </Section>
  )
}

/**
 * Lists all templates, but offers a preview just for those in previewed. The others get a badge in
 * place of the button, with a wording of its own for password-reset.
 */
function Templates() {
  // The id of the letter on show, or undefined while no dialog is open.
  const [shown, setShown] = useState<(typeof previewed)[number]>()
  return (
    <Section title="Letters" description="As the system writes them.">
      <Card className="divide-y p-0">
        {templates.map(({ id, name, description }) => {
          // Looking the id up in previewed, instead of asking whether it is included, also narrows
          // its type to what Preview accepts. For 'invitation' own is 'invitation'; for
          // 'notification' it is undefined, and the badge appears.
          const own = previewed.find((each) => each === id)
          return (
            <div key={id} className="flex min-h-12 items-center gap-3 px-4 py-2">
              <div className="min-w-0 flex-1">
                <p className="truncate font-medium">{name}</p>
                <p className="truncate text-muted-foreground text-xs">{description}</p>
              </div>
              {own ? (
                <Button variant="outline" size="sm" onClick={() => setShown(own)}>
                  Preview
                </Button>
              ) : (
                <Badge tone="outline">
                  {id === 'password-reset' ? 'Sent by the sign-in' : 'Not sent yet'}
                </Badge>
              )}
            </div>
          )
        })}
      </Card>
      {shown && <Preview template={shown} onClose={() => setShown(undefined)} />}
    </Section>
  )
}

/**
 * The dialog has no open state of its own: it is open while mounted, and onClose makes the parent
 * unmount it.
 */
function Preview({
  template,
  onClose,
}: {
  template: (typeof previewed)[number]
  onClose: () => void
}) {
  // The template is part of the key, so each letter has its own place in the cache and one is
  // never shown under the name of another.
  const query = useQuery(
    tableQuery({
      key: ['wardel-mail-preview', template],
      tables: [],
      // The signal is handed on so that the request can be cancelled when the dialog closes before
      // the answer is there.
      read: (signal) => callFunction('wardel-mail-preview', { template }, signal),
    }),
  )
  // Until the subject is loaded, the title reads 'Preview'. The letter is a full HTML document, so
  // DOMPurify is told to keep the html, head and body around its content. The sandboxed iframe
  // then keeps the letter's styles and the console's apart.
  return (
    <Dialog open onOpenChange={onClose} size="lg" title={query.data?.subject ?? 'Preview'}>
      <DialogBody className="pb-5">
        <QueryView query={query} failure="The letter could not be loaded.">
          {({ html }) => (
            <iframe
              title="Letter"
              sandbox=""
              srcDoc={DOMPurify.sanitize(html, { WHOLE_DOCUMENT: true })}
              className="h-[60dvh] w-full rounded-md border bg-white"
            />
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
