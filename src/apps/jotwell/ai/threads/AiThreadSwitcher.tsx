import { Dialog } from '@base-ui/react/dialog'
import { useQuery } from '@tanstack/react-query'
import { Command } from 'cmdk'
import { FileText, Globe, History, Pin, RotateCw, Search } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { inParts } from '#core/data/inParts.ts'
import { tableQuery } from '#core/data/queries.ts'
import { cn } from '#core/ui/cn.ts'
import { backdropClass, panelClass, viewportClass } from '#core/ui/dialogClass.ts'
import { Kbd } from '#core/ui/Kbd.tsx'
import { writeShortDate } from '#core/ui/notation.ts'
import { recentThreads, titleOf } from '../chat/conversations.ts'
import { openThread } from '../chat/panelState.ts'
import { usePins } from '../chat/pins.ts'
import { historyShortcut } from './shortcuts.ts'

interface SwitchedThread {
  id: string
  title: string
  scope: string
  pageId: string | null
  pageTitle?: string
  lastMessageAt: string | null
}

const pageTitles = (ids: readonly string[]) =>
  tableQuery({
    key: ['ai-thread-pages', ...ids],
    tables: ['pages'],
    enabled: ids.length > 0,
    read: () =>
      inParts(ids, (part) =>
        supabase.from('pages').select('id, title').in('id', part).is('deleted_at', null),
      ),
  })

interface AiThreadSwitcherProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  workspaceId: string
}

/** Jumps to any chat of the workspace. */
export default function AiThreadSwitcher({
  open,
  onOpenChange,
  workspaceId,
}: AiThreadSwitcherProps) {
  return (
    <Dialog.Root open={open} onOpenChange={(next) => onOpenChange(next)}>
      <Dialog.Portal>
        <Dialog.Backdrop className={backdropClass} />
        <Dialog.Viewport className={cn(viewportClass, 'items-start pt-[14dvh]')}>
          <Dialog.Popup
            aria-label="Jump to a chat"
            className={cn(panelClass, 'max-w-xl overflow-hidden')}
          >
            <ThreadSearch workspaceId={workspaceId} onDone={() => onOpenChange(false)} />
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

function ThreadSearch({ workspaceId, onDone }: { workspaceId: string; onDone: () => void }) {
  const navigate = useNavigate()
  const pins = usePins(workspaceId)
  const query = useQuery(recentThreads({ workspaceId }, 200))
  const { data = [], isLoading } = query
  const pageIds = [...new Set(data.flatMap(({ page_id }) => page_id ?? []))].sort()
  const { data: pages = [] } = useQuery(pageTitles(pageIds))
  const threads = data.map((row): SwitchedThread => {
    const page = pages.find(({ id }) => id === row.page_id)
    return {
      id: row.id,
      title: titleOf(row),
      scope: row.scope || 'page',
      pageId: row.page_id,
      pageTitle: page && (page.title || 'Untitled'),
      lastMessageAt: row.last_message_at,
    }
  })
  const isPinned = ({ id }: SwitchedThread) => pins.includes(id)
  const pinned = threads.filter(isPinned)
  // The list comes after the search is there, and begins with its first chat all the same.
  const [chosen, setChosen] = useState<string>()
  const first = pinned[0] ?? threads[0]

  const go = (address: string) => {
    onDone()
    void navigate(address)
  }
  const choose = (thread: SwitchedThread) => {
    openThread(thread, workspaceId)
    go(thread.pageId ? `/jotwell/${thread.pageId}` : '/jotwell')
  }
  return (
    <Command
      label="Chats"
      loop
      value={chosen ?? first?.id ?? ''}
      onValueChange={(next) => isLoading || setChosen(next)}
    >
      <div className="flex h-12 items-center gap-3 border-b px-4">
        <Search aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <Command.Input
          autoFocus
          placeholder="Jump to a chat…"
          className="h-full flex-1 bg-transparent text-base outline-none"
        />
      </div>
      <Command.List className="max-h-[min(24rem,60dvh)] overflow-y-auto p-2">
        <Command.Empty className="py-8 text-center text-muted-foreground">
          {isLoading ? 'Loading chats…' : 'No chats match your search.'}
        </Command.Empty>
        {pinned.length > 0 && (
          <>
            <Command.Group heading="Pinned" className={groupClass}>
              {pinned.map((thread) => (
                <ThreadItem key={thread.id} thread={thread} isPinned onSelect={choose} />
              ))}
            </Command.Group>
            <Command.Separator className="-mx-2 my-1 h-px bg-border" />
          </>
        )}
        <Command.Group heading="Recent" className={groupClass}>
          {query.error && !query.data && (
            <Command.Item
              forceMount
              value="try again"
              onSelect={() => void query.refetch()}
              className={itemClass}
            >
              <RotateCw aria-hidden className="size-4 text-muted-foreground" />
              The chats could not be loaded. Try again
            </Command.Item>
          )}
          {threads
            .filter((thread) => !isPinned(thread))
            .map((thread) => (
              <ThreadItem key={thread.id} thread={thread} onSelect={choose} />
            ))}
        </Command.Group>
        <Command.Separator className="-mx-2 my-1 h-px bg-border" />
        <Command.Group heading="Navigate" className={groupClass}>
          <Command.Item
            value="view all chats"
            onSelect={() => go('/jotwell/ai-history')}
            className={itemClass}
          >
            <History aria-hidden className="size-4 text-muted-foreground" />
            <span className="flex-1">View all chats</span>
            <Kbd keys={historyShortcut} />
          </Command.Item>
        </Command.Group>
      </Command.List>
    </Command>
  )
}

const groupClass =
  '[&_[cmdk-group-heading]]:px-2 [&_[cmdk-group-heading]]:pt-2 [&_[cmdk-group-heading]]:pb-1 [&_[cmdk-group-heading]]:font-medium [&_[cmdk-group-heading]]:text-muted-foreground [&_[cmdk-group-heading]]:text-xs'
const itemClass =
  'flex min-h-9 cursor-default select-none items-center gap-3 rounded-md px-2 py-1 data-[selected=true]:bg-accent'

interface ThreadItemProps {
  thread: SwitchedThread
  isPinned?: boolean
  onSelect: (thread: SwitchedThread) => void
}

function ThreadItem({ thread, isPinned, onSelect }: ThreadItemProps) {
  const { id, title, scope, pageTitle, lastMessageAt } = thread
  const isWide = scope === 'workspace'
  const Icon = isWide ? Globe : FileText
  return (
    <Command.Item
      value={id}
      keywords={[[title, pageTitle, scope].filter(Boolean).join(' ').toLowerCase()]}
      onSelect={() => onSelect(thread)}
      className={itemClass}
    >
      <Icon
        aria-hidden
        className={cn('size-4 shrink-0', isWide ? 'text-sky-500' : 'text-muted-foreground')}
      />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-1.5">
          {isPinned && (
            <Pin aria-label="Pinned" className="size-3 shrink-0 fill-warning text-warning" />
          )}
          <span className="truncate">{title}</span>
        </span>
        {pageTitle && (
          <span className="block truncate text-muted-foreground text-xs">on {pageTitle}</span>
        )}
      </span>
      {lastMessageAt && (
        <span className="shrink-0 text-muted-foreground text-xs">
          {writeShortDate(lastMessageAt)}
        </span>
      )}
    </Command.Item>
  )
}
