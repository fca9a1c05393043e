import { Pin } from 'lucide-react'
import { timeAgo } from '#lib/relativeTime.ts'
import { type RecentThread, useRecentThreads } from './useRecentThreads.ts'

interface RecentThreadsProps {
  pageId: string | undefined
  workspaceId: string
  onOpen: (thread: RecentThread) => void
}

/** What a new chat begins with: the ones before it. */
export function RecentThreads({ pageId, workspaceId, onOpen }: RecentThreadsProps) {
  const { threads, pinned } = useRecentThreads(pageId, workspaceId)
  return (
    <div className="flex flex-col gap-5 pt-2">
      <div>
        <p className="font-medium text-base">{pageId ? 'Ask about this page' : 'Ask anything'}</p>
        <p className="mt-0.5 text-muted-foreground">
          {pageId
            ? 'It knows what the page says, and what you have marked on it.'
            : 'This chat belongs to the whole workspace. Only you can read it.'}
        </p>
      </div>
      <ThreadList title="Pinned" threads={pinned} isPinned onOpen={onOpen} />
      <ThreadList title="Recent chats" threads={threads} onOpen={onOpen} />
    </div>
  )
}

interface ThreadListProps {
  title: string
  threads: readonly RecentThread[]
  isPinned?: boolean
  onOpen: (thread: RecentThread) => void
}

function ThreadList({ title, threads, isPinned, onOpen }: ThreadListProps) {
  if (threads.length === 0) return null
  return (
    <section>
      <h3 className="mb-1 font-medium text-muted-foreground text-xs">{title}</h3>
      <ul className="-mx-2">
        {threads.map((thread) => (
          <li key={thread.id}>
            <button
              type="button"
              onClick={() => onOpen(thread)}
              className="flex h-8 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-accent"
            >
              {isPinned && <Pin aria-hidden className="size-3.5 shrink-0 text-warning" />}
              <span className="min-w-0 flex-1 truncate">{thread.title}</span>
              <span className="shrink-0 text-muted-foreground text-xs">
                {thread.lastMessageAt && timeAgo(thread.lastMessageAt, new Date())}
              </span>
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}
