import {
  ArrowUpRight,
  ChartNoAxesColumn,
  Ellipsis,
  History,
  Info,
  MessagesSquare,
  Plus,
  X,
} from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { readBoolean } from '#lib/read.ts'
import { useJotwell } from '../../pages/useJotwell.ts'
import { AiOnboarding } from '../threads/AiOnboarding.tsx'
import { AiWhatsNew } from '../threads/AiWhatsNew.tsx'
import { RecentThreads } from '../threads/RecentThreads.tsx'
import { historyShortcut, switcherShortcut } from '../threads/shortcuts.ts'
import { ChatHeader, useChosenModel } from './ChatHeader.tsx'
import { ChatThread } from './ChatThread.tsx'
import {
  beginThread,
  openThread,
  setPanelOpen,
  setScope,
  setSwitching,
  threadAt,
  usePanelState,
} from './panelState.ts'

/** The assistant beside the page that is open. */
export default function AiChatSidebar({ workspaceId }: { workspaceId: string }) {
  const { view, detail, open } = useFrame()
  const { tree } = useJotwell()
  const { scope } = usePanelState()
  const chosen = useChosenModel()
  const [hasSeenTour, setSeenTour] = useStoredValue('jotwell.ai.tour', (value) =>
    readBoolean(value, false),
  )
  const [isTouring, setTouring] = useState(!hasSeenTour)

  const shown = view === 'page' ? tree.pages.find(({ id }) => id === detail) : undefined
  const page = scope === 'page' ? shown : undefined
  const placeId = page?.id ?? workspaceId
  const threadId = threadAt(placeId)
  return (
    <aside
      aria-label="Jotwell AI"
      data-keeps-corner
      className="relative flex w-96 shrink-0 flex-col border-l bg-background max-lg:absolute max-lg:inset-y-0 max-lg:right-0 max-lg:z-30 max-lg:max-w-full max-lg:shadow-dialog"
    >
      <ChatHeader title="Jotwell AI" {...chosen}>
        <span className="flex shrink-0">
          <IconButton
            icon={Plus}
            size="icon-sm"
            label="New chat"
            onClick={() => beginThread(placeId)}
          />
          <AiWhatsNew />
          <DropdownMenu
            align="end"
            trigger={<IconButton icon={Ellipsis} size="icon-sm" label="More" />}
          >
            <MenuItem
              icon={MessagesSquare}
              shortcut={switcherShortcut}
              onClick={() => setSwitching(true)}
            >
              Jump to a chat…
            </MenuItem>
            <MenuItem icon={ArrowUpRight} onClick={() => open(`ai-chat/${threadId}`)}>
              Open as a page
            </MenuItem>
            <MenuItem icon={History} shortcut={historyShortcut} onClick={() => open('ai-history')}>
              All chats
            </MenuItem>
            <MenuItem icon={ChartNoAxesColumn} onClick={() => open('ai-usage')}>
              Usage & limits
            </MenuItem>
            <MenuItem icon={Info} onClick={() => setTouring(true)}>
              Show the tour
            </MenuItem>
          </DropdownMenu>
          <IconButton
            icon={X}
            size="icon-sm"
            label="Close the assistant"
            onClick={() => setPanelOpen(false)}
          />
        </span>
      </ChatHeader>
      {shown && (
        <div className="flex shrink-0 border-b px-3 py-2">
          <SegmentedControl
            label="What the chat belongs to"
            value={scope}
            onValueChange={setScope}
            options={[
              { value: 'page', label: 'This page' },
              { value: 'workspace', label: 'Workspace' },
            ]}
          />
        </div>
      )}
      <ChatThread
        key={threadId}
        threadId={threadId}
        workspaceId={workspaceId}
        page={page && { id: page.id, title: page.title }}
        model={chosen.model}
        empty={
          <RecentThreads
            pageId={page?.id}
            workspaceId={workspaceId}
            onOpen={(thread) => openThread(thread, workspaceId)}
          />
        }
        onOpenThread={(thread) => openThread(thread, workspaceId)}
      />
      <AiOnboarding
        open={isTouring}
        onClose={() => {
          setSeenTour(true)
          setTouring(false)
        }}
      />
    </aside>
  )
}
