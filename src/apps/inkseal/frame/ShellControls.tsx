import { FileText, Plus } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useGoKeys } from '#core/frame/useGoKeys.ts'
import { Button } from '#core/ui/Button.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { goKeyMap } from './shortcuts.ts'
import { useOnlineStatus } from './useOnlineStatus.ts'
import { WelcomeDialog } from './WelcomeDialog.tsx'

/** What the app offers in every view: its first command, its keys and its welcome. */
export function ShellControls() {
  const { isNarrow, open } = useFrame()
  const { newAgreement } = useAgreementPlaces()
  useOnlineStatus()
  useGoKeys(goKeyMap, open)
  const group = 'Inkseal'
  useCommands([
    { ...newAgreement, id: 'agreement.add', group, shortcut: '⌘N' },
    // Browsers keep ⌘N for themselves.
    {
      ...newAgreement,
      id: 'agreement.upload',
      label: 'Upload a document',
      group,
      shortcut: '⌘U',
    },
    {
      id: 'agreements.open',
      label: 'All agreements',
      icon: FileText,
      group,
      shortcut: '⌘⇧S',
      run: () => open('documents'),
    },
  ])
  return (
    <>
      {!isNarrow && newAgreement.available && (
        <Button size="sm" onClick={newAgreement.run}>
          <Plus aria-hidden /> New agreement
        </Button>
      )}
      <WelcomeDialog />
    </>
  )
}
