import { Download, FileCode, FileText, Printer } from 'lucide-react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { MailThread } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { exportName, threadToHtml, threadToText } from './threadExport.ts'

export function ThreadExportMenu({ thread }: { thread: MailThread }) {
  const { t } = useMailLocale()
  const print = () => {
    const page = window.open('', '_blank')
    if (!page) return toast.error(t('threadExport.popupBlocked'))
    page.document.write(threadToHtml(thread))
    page.document.close()
    page.focus()
    page.print()
  }
  return (
    <DropdownMenu
      trigger={<IconButton variant="ghost" icon={Download} label={t('threadExport.triggerAria')} />}
    >
      <MenuItem icon={Printer} onClick={print}>
        {t('threadExport.print')}
      </MenuItem>
      <MenuItem
        icon={FileText}
        onClick={() => {
          saveTextFile(
            `${exportName(thread.subject)}.txt`,
            threadToText(thread),
            'text/plain;charset=utf-8',
          )
          toast.success(t('threadExport.toastTxt'))
        }}
      >
        {t('threadExport.exportTxt')}
      </MenuItem>
      <MenuItem
        icon={FileCode}
        onClick={() => {
          saveTextFile(
            `${exportName(thread.subject)}.html`,
            threadToHtml(thread),
            'text/html;charset=utf-8',
          )
          toast.success(t('threadExport.toastHtml'))
        }}
      >
        {t('threadExport.exportHtml')}
      </MenuItem>
    </DropdownMenu>
  )
}
