/*
 * Turns a mail thread into a task, meeting, document, contract, agreement or deal link in the
 * workspace's other apps. A table of targets says what is offered and how it runs; a button
 * appears only if its app is open to the user and the thread has what it needs. Most targets go
 * through told, which awaits the id of the new record and offers a way to it. The calendar instead
 * opens a dialog filled in by meetingOf, and contracts and agreements first fetch the attachment
 * through fileOf.
 */
import { useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { type MeetingForm, planMeeting, ScheduleMeetingDialog } from '#apps/daymark/public.ts'
import { linkToDeal } from '#apps/dealwright/public.ts'
import { createAgreement, storeAgreementFile } from '#apps/inkseal/public.ts'
import { draftContract } from '#apps/pactora/public.ts'
import { writeDocument } from '#apps/scrivana/public.ts'
import { addItems, beginProject, useTargetProject } from '#apps/workstep/public.ts'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { openFunction } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { Button } from '#core/ui/Button.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useOpenApps } from '#core/workspaces/useOpenApps.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { dayOf } from '#lib/day.ts'
import { splitMail } from '#lib/support/splitMail.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailThread } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { DealMenu } from './DealMenu.tsx'
import {
  contractTitle,
  contractTypeFromText,
  type DetectedAttachment,
  detectContractAttachments,
  otherSide,
  sourceOf,
  threadToDocument,
} from './handoff.ts'
import { buildCalendarEvent, detectMeetingDate } from './meetingDate.ts'

/** Makes work in other apps of a thread. Whatever goes there is seen by the workspace. */
export function ThreadHandoff({ thread }: { thread: MailThread }) {
  const { t } = useMailLocale()
  const { demoMode } = useMailAccounts()
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  // May be undefined, which hides the task button below. A defined value without an id means that
  // a first project has yet to be begun.
  const project = useTargetProject(workspaceId)
  const apps = useOpenApps().map(({ id }) => id)
  const navigate = useNavigate()
  const contracts = useMemo(() => detectContractAttachments(thread), [thread])
  // The first detected attachment of any kind serves for a contract, whereas signing takes the
  // first PDF. The two buttons may therefore act on different files of one thread.
  const [found] = contracts
  const [isPlanning, setPlanning] = useState(false)
  const toSign = contracts.find(({ kind }) => kind === 'pdf')
  // Comes after the hooks so that their order stays the same on every render. It also narrows
  // workspaceId and currentWorkspace, which the code below uses without further checks.
  if (demoMode || !workspaceId || !reaches(currentWorkspace.role, 'editor')) return null

  // Runs one piece of work and tells how it went. The work has to return the id that place turns
  // into a path; the user goes there only by pressing the action in the toast. An error ends here
  // as a toast and isn't passed on.
  const told = async (work: () => Promise<string>, place: (id: string) => string) => {
    try {
      const id = await work()
      toast.success(t('handoff.done'), {
        action: { label: t('handoff.open'), onClick: () => void navigate(place(id)) },
      })
    } catch (error) {
      toast.error(t('handoff.failed'), { description: (error as Error).message })
    }
  }
  // Worked out only while the dialog is wanted, so the text isn't searched for a date on other
  // renders.
  const meeting = isPlanning ? meetingOf(thread) : undefined
  // The app id serves as button key, icon and filter against the open apps, so it has to be unique
  // in this list and match the id of the app.
  const targets = [
    {
      app: 'workstep',
      label: t('handoff.task'),
      isOffered: project !== undefined,
      run: () =>
        told(
          async () => {
            // Begins a project only if the target has no id yet, and the item is then added to
            // that one. The project's id is returned, so the toast leads to the project and not to
            // the task.
            const id = project?.id ?? (await beginProject(workspaceId, t('handoff.firstProject')))
            const title = thread.subject || t('list.noSubject')
            // Only who may read the mailbox finds something there.
            const description = publicLink(`/postara/all/${thread.id}`)
            await addItems(id, [{ title, description }])
            return id
          },
          (id) => `/workstep/project/${id}`,
        ),
    },
    {
      app: 'calendar',
      label: t('handoff.calendar'),
      isOffered: true,
      // Only opens the dialog. Nothing is planned until its form is submitted.
      run: () => setPlanning(true),
    },
    {
      app: 'scrivana',
      label: 'Scrivana',
      isOffered: true,
      run: () =>
        told(
          () =>
            writeDocument(
              workspaceId,
              thread.subject || t('list.noSubject'),
              threadToDocument(thread),
            ),
          (id) => `/scrivana/${id}`,
        ),
    },
    {
      app: 'pactora',
      label: t('handoff.contract'),
      title: t('handoff.contractTitle'),
      isOffered: found !== undefined,
      // The assertion on found holds because isOffered has already required it; the signing target
      // relies on toSign in the same way.
      run: () =>
        told(
          () => asContract(workspaceId, thread, found!),
          (id) => `/pactora/contracts/${id}`,
        ),
    },
    {
      app: 'inkseal',
      label: t('handoff.sign'),
      title: t('handoff.signTitle'),
      isOffered: toSign !== undefined,
      run: () =>
        told(
          () => asAgreement(workspaceId, thread, toSign!),
          (id) => `/inkseal/editor/${id}`,
        ),
    },
  ]
  return (
    <div className="flex flex-wrap gap-1">
      {targets
        .filter(({ app, isOffered }) => isOffered && apps.includes(app))
        .map(({ app, label, title, run }) => (
          <Button
            key={app}
            variant="outline"
            size="sm"
            title={title}
            // The answer may come between the two presses of a double click, which is one wish.
            onClick={({ detail }) => (detail > 1 ? undefined : run())}
          >
            <AppIcon appId={app} className="size-4" />
            {label}
          </Button>
        ))}
      {meeting && (
        <ScheduleMeetingDialog
          initial={meeting}
          onSubmit={(form) => planMeeting(workspaceId, form)}
          onClose={() => setPlanning(false)}
        />
      )}
      {apps.includes('dealwright') && (
        <DealMenu
          workspaceId={workspaceId}
          onChoose={(dealId) =>
            told(
              async () => {
                // The metadata is a copy of the thread's state at the time of linking, and
                // linked_at records that time. Later mails don't change it from here.
                await linkToDeal({
                  workspace_id: workspaceId,
                  deal_id: dealId,
                  app_key: 'postara',
                  entity_type: 'thread',
                  entity_id: thread.id,
                  entity_title: thread.subject || '(no subject)',
                  link_type: 'related',
                  entity_metadata: {
                    source: 'postara',
                    account_id: thread.account_id,
                    snippet: thread.snippet,
                    participant_emails: thread.participant_emails,
                    message_count: thread.message_count,
                    last_message_at: thread.last_message_at,
                    linked_at: new Date().toISOString(),
                  },
                })
                // The deal's own id is returned, not that of the link, because told needs it for
                // the path to the deal.
                return dealId
              },
              (id) => `/dealwright?deal=${id}`,
            )
          }
        />
      )}
    </div>
  )
}

/** The meeting that a thread speaks of, for whoever plans it to look through. */
function meetingOf(thread: MailThread): Partial<MeetingForm> {
  // Prefers the latest mail that was received, as that is where the other side proposes a time. A
  // thread of sent mails only falls back to its last one.
  const last = thread.messages?.findLast(({ is_sent }) => !is_sent) ?? thread.messages?.at(-1)
  // "Tomorrow" is the day after it was written.
  const written = new Date(last?.sent_at ?? Date.now())
  // The subject is searched too, and of the body just the text part that splitMail yields.
  const text = `${thread.subject}\n${splitMail(last?.body_text ?? '').text}`
  const found = detectMeetingDate(text, written)
  const day = found && dayOf(found.date)
  // A day that has already passed is left empty for the user to choose. A mail written on Monday
  // that says "tomorrow" means Tuesday; opened on Wednesday, it gives no date. Start and length
  // are fixed at 09:00 and 30 minutes whatever the mail says.
  const event = buildCalendarEvent({
    title: thread.subject,
    date: day && day >= dayOf(new Date()) ? day : '',
    time: '09:00',
    durationMinutes: 30,
    thread,
  })
  return {
    title: event.title,
    date: event.date,
    startTime: event.time,
    description: `${event.attendees.join(', ')}\n${publicLink(`/postara/all/${thread.id}`)}`,
  }
}

/** The file itself, as it came. */
async function fileOf({ attachment }: DetectedAttachment): Promise<File> {
  // The controller exists only to supply a signal. Nothing aborts it, so the fetch goes on even if
  // the view is closed.
  const { signal } = new AbortController()
  const response = await openFunction(
    'postara-file',
    { messageId: attachment.message_id, part: attachment.id },
    signal,
  )
  // Name and type are taken from the attachment's record, not from the response.
  return new File([await response.blob()], attachment.filename, { type: attachment.content_type })
}

async function asContract(
  workspaceId: string,
  thread: MailThread,
  found: DetectedAttachment,
): Promise<string> {
  const { filename } = found.attachment
  // The file is awaited while the argument is being built, so a failed fetch throws before
  // draftContract is called and no contract is begun.
  return draftContract({
    workspaceId,
    title: contractTitle(filename, thread.subject),
    type: contractTypeFromText(filename, thread.subject),
    tags: ['postara', 'imported'],
    source: sourceOf(thread, found),
    counterparty: otherSide(thread, found),
    file: await fileOf(found),
  })
}

async function asAgreement(
  workspaceId: string,
  thread: MailThread,
  found: DetectedAttachment,
): Promise<string> {
  // The file is stored before the agreement is created, because the record takes in the fields
  // that storing returns. If fetching or storing fails, no agreement is made.
  const stored = await storeAgreementFile(workspaceId, await fileOf(found))
  // The stored fields are spread last and would win over any field of the same name above.
  const agreement = {
    workspace_id: workspaceId,
    title: contractTitle(found.attachment.filename, thread.subject),
    description: thread.snippet ? `Imported from Postara: ${thread.snippet}` : null,
    document_type: 'agreement',
    priority: 'medium',
    tags: ['postara', 'imported'],
    custom_fields: sourceOf(thread, found),
    ...stored,
  }
  // Whoever is not among them is added where the fields are placed.
  const signer = otherSide(thread, found)
  // Without a known other side the agreement starts with an empty list of signers.
  return (await createAgreement(agreement, signer ? [signer] : [])).id
}
