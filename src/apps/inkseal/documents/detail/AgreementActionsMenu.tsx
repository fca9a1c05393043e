import { Ban, BellRing, Download, Ellipsis, Link2 } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { type DocumentRow, fileToHandOut } from '../../records/documents.ts'
import { isClosable } from '../agreementCommands.ts'
import { isOpen } from './AgreementDetailPanel.tsx'
import { copySigningLink } from './copySigningLink.ts'
import { saveStoredFile } from './saveStoredFile.ts'

interface AgreementActionsMenuProps {
  agreement: Pick<DocumentRow, 'title' | 'status' | 'file_url' | 'signed_file_url' | 'file_name'>
  /** Only its sender goes on with an agreement. */
  isOwn: boolean
  /** Whose link is copied: the first who has to sign now. */
  signerId: string | undefined
  onRemind: () => unknown
  onVoid: () => unknown
}

export function AgreementActionsMenu({
  agreement,
  isOwn,
  signerId,
  onRemind,
  onVoid,
}: AgreementActionsMenuProps) {
  const { title, status, file_url, file_name } = agreement
  const file = fileToHandOut(agreement)
  const name = file === file_url ? file_name || `${title}.pdf` : `${title}-signed.pdf`
  return (
    <DropdownMenu
      align="end"
      trigger={
        <Button variant="ghost" size="icon" aria-label="More agreement actions">
          <Ellipsis aria-hidden />
        </Button>
      }
    >
      <MenuItem icon={Download} onClick={() => void saveStoredFile(file, name, 'Download started')}>
        Download
      </MenuItem>
      {isOwn && (
        <MenuItem icon={Link2} onClick={() => void copySigningLink(signerId)}>
          Copy Link
        </MenuItem>
      )}
      {isOwn && isOpen(status) && (
        <MenuItem icon={BellRing} onClick={() => void onRemind()}>
          Reminders
        </MenuItem>
      )}
      {isClosable(status) && (
        <>
          <MenuSeparator />
          <MenuItem icon={Ban} destructive onClick={() => void onVoid()}>
            Void
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  )
}
