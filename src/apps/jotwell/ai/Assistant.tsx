import { History, MessagesSquare, Sparkles } from 'lucide-react'
import { Suspense } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useCommands } from '#core/ui/commands.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { setPanelOpen, setSwitching, usePanelState } from './chat/panelState.ts'
import { historyShortcut, switcherShortcut } from './threads/shortcuts.ts'

const AiChatSidebar = lazyView(() => import('./chat/AiChatSidebar.tsx'))
const AiThreadSwitcher = lazyView(() => import('./threads/AiThreadSwitcher.tsx'))

const panelShortcut = '⌘⇧A'

/** The assistant beside every place of the app but its own pages. */
export function Assistant() {
  const { view, open } = useFrame()
  const workspaceId = useWorkspace().currentWorkspace?.id
  const { isOpen, isSwitching } = usePanelState()
  const isShown = isOpen && view !== 'ai-chat'
  useCommands([
    {
      id: 'ai.panel',
      label: isShown ? 'Close the assistant' : 'Ask the assistant',
      icon: Sparkles,
      shortcut: panelShortcut,
      available: view !== 'ai-chat',
      run: () => setPanelOpen(!isShown),
    },
    {
      id: 'ai.switch',
      label: 'Jump to a chat',
      icon: MessagesSquare,
      shortcut: switcherShortcut,
      run: () => setSwitching(true),
    },
    {
      id: 'ai.history',
      label: 'All chats with the assistant',
      icon: History,
      shortcut: historyShortcut,
      run: () => open('ai-history'),
    },
  ])
  if (!workspaceId) return null
  return (
    <Suspense>
      {isShown && <AiChatSidebar workspaceId={workspaceId} />}
      {isSwitching && (
        <AiThreadSwitcher open onOpenChange={setSwitching} workspaceId={workspaceId} />
      )}
    </Suspense>
  )
}

/** Opens and closes it from the title bar. */
export function AssistantButton() {
  const { isOpen } = usePanelState()
  return (
    <IconButton
      icon={Sparkles}
      size="icon-sm"
      side="bottom"
      label="Jotwell AI"
      aria-pressed={isOpen}
      className="text-muted-foreground aria-pressed:text-primary"
      onClick={() => setPanelOpen(!isOpen)}
    />
  )
}
