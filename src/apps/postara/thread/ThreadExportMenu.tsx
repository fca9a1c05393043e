/*
 * Prints a conversation or saves it as a text or HTML file. Each way passes through withAll, which
 * first fetches the whole thread and only then lets the chosen writer run, and which keeps the
 * busy state and reports failures. Printing differs in one point of order: its window is opened
 * before the fetch and closed again if that fails.
 */
import { Download, FileCode, FileText, Printer } from 'lucide-react'
import { useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { MailThread } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { exportName, threadToHtml, threadToText } from './threadExport.ts'
import { wholeThread } from './wholeThread.ts'

export function ThreadExportMenu({ thread }: { thread: MailThread }) {
  const { t } = useMailLocale()
  const [isBusy, setBusy] = useState(false)
  /** Nothing is written down that lacks a part. */
  const withAll = async (write: (whole: MailThread) => void, giveUp?: () => void) => {
    setBusy(true)
    try {
      // The writer runs inside the try as well, so an error while writing is reported like a
      // failed fetch.
      write(await wholeThread(thread))
    } catch (error) {
      // Lets the caller undo what it prepared before the fetch; for printing this closes the blank
      // window.
      giveUp?.()
      toast.error(t('thread.bodyFailed'), { description: (error as Error).message })
    } finally {
      // Runs after success and failure alike, so the button can't stay busy.
      setBusy(false)
    }
  }
  const print = () => {
    // Browsers open windows only right after a press.
    const page = window.open('', '_blank')
    if (!page) return toast.error(t('threadExport.popupBlocked'))
    void withAll(
      (whole) => {
        // The document is closed before printing, which ends the writing and lets the page finish
        // loading.
        page.document.write(threadToHtml(whole))
        page.document.close()
        page.focus()
        page.print()
      },
      () => page.close(),
    )
  }
  const save = (ending: 'txt' | 'html') =>
    withAll((whole) => {
      const isText = ending === 'txt'
      // The same ending decides the file name, the writer and the media type, so these three have
      // to change together.
      saveTextFile(
        `${exportName(thread.subject)}.${ending}`,
        isText ? threadToText(whole) : threadToHtml(whole),
        `text/${isText ? 'plain' : 'html'};charset=utf-8`,
      )
      toast.success(t(isText ? 'threadExport.toastTxt' : 'threadExport.toastHtml'))
    })
  return (
    <DropdownMenu
      trigger={
        <IconButton
          variant="ghost"
          icon={Download}
          busy={isBusy}
          label={t('threadExport.triggerAria')}
        />
      }
    >
      <MenuItem icon={Printer} onClick={print}>
        {t('threadExport.print')}
      </MenuItem>
      <MenuItem icon={FileText} onClick={() => save('txt')}>
        {t('threadExport.exportTxt')}
      </MenuItem>
      <MenuItem icon={FileCode} onClick={() => save('html')}>
        {t('threadExport.exportHtml')}
      </MenuItem>
    </DropdownMenu>
  )
}
