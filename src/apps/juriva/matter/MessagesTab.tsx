/*
 * Lists the conversations of one matter with their channel, last message and age, and offers to
 * begin a new one. An existing conversation and one just begun both open under the messages
 * address, so the reader leaves the matter's file for them. The only state kept here is whether
 * the dialog for a new conversation is open.
 */
import { MessagesSquare, Plus } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { shortAge } from '#lib/relativeTime.ts'
import { channelOf } from '../messages/channels.ts'
import { NewThreadDialog } from '../messages/NewThreadDialog.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { matterThreads } from '../records/threads.ts'
import type { MatterTabProps } from './matterTabs.ts'

/** All conversations about one matter. */
export default function MessagesTab({ matter }: MatterTabProps) {
  // Editing rights alone do not bring up the button for a new conversation: isSample must be false
  // too. The list itself is shown in either case.
  const { canEdit, isSample, workspaceId } = useJuriva()
  const { open } = useFrame()
  const { query } = matterThreads.useList(matter.id)
  // Not enough by itself to show the dialog, which also needs a workspaceId. While that is
  // missing, a press on the button sets this to true and the dialog appears once the id is there.
  const [isAdding, setAdding] = useState(false)
  // The age of a message is measured against the clock at the moment of rendering. It does not
  // tick by itself; a row grows older on screen with the next render.
  return (
    <Section
      title="Conversations"
      actions={
        canEdit &&
        !isSample && (
          <Button variant="outline" size="sm" onClick={() => setAdding(true)}>
            <Plus aria-hidden /> New conversation
          </Button>
        )
      }
    >
      <QueryView
        query={query}
        failure="The conversations could not be loaded."
        empty={
          <EmptyState
            icon={MessagesSquare}
            title="No conversations yet"
            description="Write to colleagues, to the client, or to the other side."
          />
        }
      >
        {(threads) => (
          <ul className="divide-y rounded-lg border bg-card">
            {threads.map(({ id, subject, channel, last_message, last_at }) => (
              <li key={id}>
                <button
                  type="button"
                  onClick={() => open(`messages/${id}`)}
                  className="flex w-full items-center gap-3 px-4 py-2.5 text-left hover:bg-accent/50"
                >
                  <Badge tone={channelOf(channel).tone}>{channelOf(channel).label}</Badge>
                  <span className="min-w-0 flex-1">
                    <span className="block truncate font-medium">{subject}</span>
                    <span className="block truncate text-muted-foreground">{last_message}</span>
                  </span>
                  <span className="text-muted-foreground text-xs">
                    {shortAge(last_at, new Date())}
                  </span>
                </button>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {isAdding && workspaceId && (
        <NewThreadDialog
          workspaceId={workspaceId}
          matterId={matter.id}
          onOpened={(id) => open(`messages/${id}`)}
          onClose={() => setAdding(false)}
        />
      )}
    </Section>
  )
}
