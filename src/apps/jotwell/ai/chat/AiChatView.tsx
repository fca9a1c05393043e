import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useCallback, useEffect } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useJotwell } from '../../pages/useJotwell.ts'
import { RecentThreads } from '../threads/RecentThreads.tsx'
import { ChatHeader, useChosenModel } from './ChatHeader.tsx'
import { ChatThread } from './ChatThread.tsx'
import { threadsById, titleOf } from './conversations.ts'

/** A chat that fills the room: the one that the address names, or a new one. */
export default function AiChatView() {
  const { detail, open } = useFrame()
  const { workspaceId, tree } = useJotwell()
  const chosen = useChosenModel()
  const isNamed = /^[\da-f-]{36}$/i.test(detail)
  const { data } = useQuery(threadsById(isNamed ? [detail] : []))
  const thread = data?.[0]
  const page = tree.pages.find(({ id }) => id === thread?.page_id)

  const openThread = useCallback(({ id }: { id: string }) => open(`ai-chat/${id}`), [open])
  useEffect(() => {
    // A new chat has its address from the beginning, so that it is there again after a reload.
    if (!isNamed) open(`ai-chat/${crypto.randomUUID()}`)
  }, [isNamed, open])
  if (!workspaceId || !isNamed) return null
  return (
    <div className="flex h-full min-h-0 flex-col">
      <ChatHeader heading="h1" title={thread ? titleOf(thread) : 'New chat'} {...chosen}>
        <IconButton
          icon={Plus}
          size="icon-sm"
          label="New chat"
          onClick={() => open(`ai-chat/${crypto.randomUUID()}`)}
        />
      </ChatHeader>
      <ChatThread
        key={detail}
        threadId={detail}
        workspaceId={workspaceId}
        page={page && { id: page.id, title: page.title }}
        model={chosen.model}
        empty={<RecentThreads pageId={undefined} workspaceId={workspaceId} onOpen={openThread} />}
        onOpenThread={openThread}
        className="mx-auto w-full max-w-3xl"
      />
    </div>
  )
}
