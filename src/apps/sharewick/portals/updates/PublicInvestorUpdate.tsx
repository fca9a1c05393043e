import { Download } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import type { PublishedUpdate } from '#lib/equity/investorUpdate.ts'
import { PortalShell } from '../PortalShell.tsx'
import { useOutsideAnswer } from '../useOutsideAnswer.ts'
import { UpdateSheet } from './UpdateSheet.tsx'

/** An investor update, for whoever has its link. */
export default function PublicInvestorUpdate() {
  const { token } = useParams()
  const {
    answer: update,
    failure,
    load,
  } = useOutsideAnswer<PublishedUpdate>('sharewick-investor-update', 'token', token)

  useEffect(() => {
    document.title = update ? `${update.periodLabel} · ${update.companyName}` : 'Investor update'
  }, [update])

  if (failure) {
    return (
      <OutsideMessage
        title="This update can’t be shown"
        onRetry={failure.isFinal ? undefined : load}
      >
        {failure.text}
      </OutsideMessage>
    )
  }
  return (
    <PortalShell>
      {update ? (
        <>
          <UpdateSheet update={update} />
          <DownloadPdf update={update} />
        </>
      ) : (
        <div role="status" aria-label="Loading" className="flex flex-col gap-4">
          <Skeleton className="h-52 w-full rounded-2xl" />
          <Skeleton className="h-96 w-full rounded-2xl" />
        </div>
      )}
    </PortalShell>
  )
}

function DownloadPdf({ update }: { update: PublishedUpdate }) {
  const [busy, setBusy] = useState(false)
  const [note, setNote] = useState<{ tone: 'destructive' | 'warning'; text: string }>()
  const download = async () => {
    setBusy(true)
    setNote(undefined)
    try {
      // What draws the file weighs more than the page.
      const [{ generateInvestorUpdatePdf }, { saveFile }] = await Promise.all([
        import('./investorUpdatePdf.ts'),
        import('#core/files/saveFile.ts'),
      ])
      const { blob, filename, unwritten } = await generateInvestorUpdatePdf(update)
      saveFile(filename, blob)
      if (unwritten.length > 0) {
        const text = 'The PDF lacks the letters of some words. This page shows them all.'
        setNote({ tone: 'warning', text })
      }
    } catch (reason) {
      const text = (reason instanceof Error && reason.message) || 'Failed to download PDF'
      setNote({ tone: 'destructive', text })
    } finally {
      setBusy(false)
    }
  }
  return (
    <>
      <OutsideButton variant="secondary" busy={busy} onClick={download}>
        <Download aria-hidden className="size-5" /> Download PDF
      </OutsideButton>
      {note && <Notice tone={note.tone}>{note.text}</Notice>}
    </>
  )
}
