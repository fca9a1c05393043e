/*
 * Asks the server about the workspace's mailbox and warns when answers can't be sent. The reply is
 * cached under the workspace's id and counts as fresh for five minutes.
 */
import { useQuery } from '@tanstack/react-query'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { useHelpdesk } from '../records/desk.ts'

const stateOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['assistra-mail-state', workspaceId ?? null],
    tables: [],
    enabled: Boolean(workspaceId),
    staleTime: 5 * 60_000,
    read: (signal) => callFunction('assistra-mailbox', { workspaceId: workspaceId ?? '' }, signal),
  })

/** Tells that answers can't leave this server yet. */
export function MailStateNotice({ className }: { className?: string }) {
  const { data } = useQuery(stateOf(useHelpdesk().workspaceId))
  // Only a plain `false` warns: while the reply is loading or has failed, `data` is undefined and
  // nothing shows.
  if (data?.canSend !== false) return null
  return (
    <Notice tone="warning" className={className}>
      Answers wait here until whoever runs this server names a mail server in its settings.
    </Notice>
  )
}
