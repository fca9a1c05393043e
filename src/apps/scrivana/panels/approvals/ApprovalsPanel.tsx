import { useQuery } from '@tanstack/react-query'
import { Stamp, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { whereLetterLies } from '#core/data/keptLetters.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { queryClient } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { documentText } from '../../records/documentText.ts'
import { type Approval, approvalList, askForApproval, decide, withdraw } from './approvals.ts'

const tables = ['scrivana_approvals'] as const

const looks = {
  pending: { label: 'Waiting', tone: 'warning' },
  approved: { label: 'Approved', tone: 'success' },
  rejected: { label: 'Changes requested', tone: 'destructive' },
} as const

/** Who was asked to approve the document, and what they said. */
export default function ApprovalsPanel() {
  const { document, canEdit } = useOpenDocument()
  const { user } = useAuth()
  useLiveRows(tables, 'document_id', document.id)
  const query = useQuery(approvalList(document.id))
  const approvals = query.data ?? []
  const mine = approvals.find(
    ({ approver_id, status }) => approver_id === user?.id && status === 'pending',
  )
  return (
    <div className="flex flex-col gap-4">
      {mine && <Decision key={mine.id} approval={mine} />}
      <QueryView query={query} failure="The approvals could not be loaded.">
        {() =>
          approvals.length === 0 ? (
            <EmptyHint
              icon={Stamp}
              title="No approvals yet"
              hint="Ask a colleague to read the document and approve it before it goes out."
            />
          ) : (
            <ApprovalList approvals={approvals.filter((approval) => approval !== mine)} />
          )
        }
      </QueryView>
      {canEdit && (
        <Request
          waiting={approvals
            .filter(({ status }) => status === 'pending')
            .map(({ approver_id }) => approver_id)}
        />
      )}
    </div>
  )
}

/** For whoever was asked. */
function Decision({ approval }: { approval: Approval }) {
  const { document, flush } = useOpenDocument()
  const nameOf = usePeople([approval.requested_by])
  const [comment, setComment] = useState('')
  const answer = (status: 'approved' | 'rejected') => async () => {
    // What the approver has written in the text belongs to what they decide on.
    await flush()
    const saved = queryClient.getQueryData(documentText(document.id).queryKey)
    const revision = Math.max(document.content_revision, saved?.revision ?? 0)
    // A failure was told.
    await decide(approval, status, comment, revision).catch(() => {})
  }
  return (
    <section
      aria-label="Your approval"
      className="flex flex-col gap-3 rounded-lg bg-primary-tint p-3"
    >
      <p>
        <strong className="font-medium">{nameOf(approval.requested_by).name}</strong> asks for your
        approval.
      </p>
      {approval.message && (
        <p className="whitespace-pre-wrap text-muted-foreground">{approval.message}</p>
      )}
      <Textarea
        aria-label="Comment"
        placeholder="Comment (optional)"
        value={comment}
        onChange={({ target }) => setComment(target.value)}
      />
      <div className="flex gap-2">
        <Button className="flex-1" onClick={answer('approved')}>
          Approve
        </Button>
        <Button variant="outline" className="flex-1" onClick={answer('rejected')}>
          Ask for changes
        </Button>
      </div>
    </section>
  )
}

function ApprovalList({ approvals }: { approvals: readonly Approval[] }) {
  const { document, canEdit } = useOpenDocument()
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const isAdmin = reaches(currentWorkspace?.role, 'admin')
  const nameOf = usePeople(approvals.map(({ approver_id }) => approver_id))
  return (
    <ul className="flex flex-col gap-1.5">
      {approvals.map((approval) => {
        const { id, approver_id, requested_by, status, comment, decided_at, created_at } = approval
        const { name, avatarUrl } = nameOf(approver_id)
        const look = looks[status as keyof typeof looks] ?? looks.pending
        const isOutdated =
          status === 'approved' && approval.content_revision !== document.content_revision
        return (
          <li key={id} className="rounded-lg border bg-card p-2.5">
            <div className="flex items-center gap-2">
              <Avatar name={name} src={avatarUrl} className="size-6" />
              <span className="min-w-0 flex-1 truncate font-medium">{name}</span>
              {status === 'pending' && canEdit && (isAdmin || requested_by === user?.id) && (
                <IconButton
                  icon={Undo2}
                  size="icon-sm"
                  label={`Withdraw the request to ${name}`}
                  onClick={() => withdraw(approval).catch(() => {})}
                />
              )}
            </div>
            <p className="mt-1 flex justify-between gap-2 text-xs">
              <StatusBadge tone={look.tone}>{look.label}</StatusBadge>
              <span className="text-muted-foreground">
                {timeAgo(decided_at ?? created_at, new Date())}
              </span>
            </p>
            {comment && <p className="mt-1.5 whitespace-pre-wrap">{comment}</p>}
            {isOutdated && (
              <p className="mt-1.5 text-warning text-xs">The text has changed since.</p>
            )}
          </li>
        )
      })}
    </ul>
  )
}

function Request({ waiting }: { waiting: readonly string[] }) {
  const { document, flush } = useOpenDocument()
  const { user } = useAuth()
  const colleagues = useColleagues()
  const [approverId, setApproverId] = useState<string | null>(null)
  const [message, setMessage] = useState('')
  const options = colleagues
    .filter(({ userId, role }) => userId !== user?.id && role !== 'guest')
    .filter(({ userId }) => !waiting.includes(userId))
    .map(({ userId, name, email, avatarUrl }) => ({
      value: userId,
      text: name,
      keywords: email,
      icon: <Avatar name={name} src={avatarUrl} className="size-5" />,
    }))
  const ask = async () => {
    if (!approverId) return { approver: 'Choose who approves.' }
    await flush()
    const isMailed = await askForApproval(document.id, approverId, message)
    toast.success('Approval requested', {
      description: isMailed ? undefined : await whereLetterLies(),
    })
    setApproverId(null)
    setMessage('')
    return undefined
  }
  return (
    <Form onSubmit={ask} aria-label="Request approval" className="gap-3 border-t pt-4">
      <Field label="Approver" name="approver">
        <Combobox
          options={options}
          value={approverId}
          onValueChange={setApproverId}
          placeholder="Choose a colleague…"
          searchPlaceholder="Search colleagues…"
          className="w-full"
        />
      </Field>
      <Textarea
        aria-label="Message"
        placeholder="What should they look at? (optional)"
        value={message}
        onChange={({ target }) => setMessage(target.value)}
      />
      <Button type="submit" variant="outline" disabled={!approverId}>
        Request Approval
      </Button>
    </Form>
  )
}
