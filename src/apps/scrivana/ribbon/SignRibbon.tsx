import { FileSignature, PenLine, Send, Stamp, UsersRound } from 'lucide-react'
import { panelsOf } from '../frame/DocumentSidebar.tsx'
import { useOpenDocument } from '../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import { panelAt } from '../frame/panels.ts'
import type { ToolbarActions } from '../frame/uiState.ts'
import { RibbonButton, RibbonSeparator } from './RibbonButton.tsx'

const panels = [
  { id: 'signatures', label: 'eSign', icon: FileSignature },
  { id: 'recipients', label: 'Recipients', icon: UsersRound },
  { id: 'approvals', label: 'Approvals', icon: Stamp },
  { id: 'fields', label: 'Form Fields', icon: PenLine },
] as const

interface SignRibbonProps {
  actions: Pick<ToolbarActions, 'openSidebarPanel' | 'onSend'>
}

export function SignRibbon({ actions }: SignRibbonProps) {
  const { rightSidebarVisible, rightSidebarPanel } = useScrivanaOverlayContext()
  const open = panelsOf(useOpenDocument().document).flatMap((group) =>
    group.panels.map(({ id }) => id),
  )
  const offered = panels.filter(({ id }) => open.includes(id))
  return (
    <>
      {offered.map(({ id, label, icon }) => (
        <div key={id} className="flex items-center">
          {id === 'fields' && offered.length > 1 && <RibbonSeparator />}
          <RibbonButton
            icon={icon}
            label={label}
            active={rightSidebarVisible && rightSidebarPanel === id}
            onClick={() => actions.openSidebarPanel(id)}
          />
        </div>
      ))}
      {panelAt('sendDialogOpen') && (
        <>
          <RibbonSeparator />
          <RibbonButton icon={Send} label="Send" onClick={actions.onSend} />
        </>
      )}
    </>
  )
}
