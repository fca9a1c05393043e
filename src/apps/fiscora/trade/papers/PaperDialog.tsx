import { type UseQueryOptions, useQuery } from '@tanstack/react-query'
import { Download, Printer } from 'lucide-react'
import type { ReactNode } from 'react'
import { saveFile } from '#core/files/saveFile.ts'
import { PdfPages } from '#core/pdf/PdfPages.tsx'
import { printPdf } from '#core/pdf/printPdf.ts'
import { usePdf } from '#core/pdf/usePdf.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { paperFileName } from '#lib/trade/papers/TradePaper.ts'
import { financeToast } from '../../kit/financeToast.ts'
import type { WrittenPaper } from './tradePapers.ts'

interface PaperDialogProps {
  title: string
  /** Who gets the paper, where that isn't a customer. */
  description?: string
  /** Writes the paper; `tradePaperOf` gives it for documents. */
  // biome-ignore lint/suspicious/noExplicitAny: each query has a key of its own shape.
  query: UseQueryOptions<WrittenPaper, Error, WrittenPaper, any>
  /** At the left end of the buttons. */
  aside?: ReactNode
  onClose: () => void
}

/** A paper as its reader gets it, to be printed or taken along. */
export function PaperDialog({
  title,
  description = 'This is exactly what prints and what customers receive as the PDF attachment.',
  query,
  aside,
  onClose,
}: PaperDialogProps) {
  const { data, error, refetch } = useQuery({ ...query, staleTime: 0 })
  const { pdf, error: damage, retry } = usePdf(data?.bytes)
  const name = data && paperFileName(data.paper)
  const failure = error ?? damage
  return (
    <Dialog
      open
      isLive
      onOpenChange={onClose}
      size="lg"
      title={`Preview — ${title}`}
      description={description}
    >
      <DialogBody className="bg-muted py-4">
        {data && data.unwritten.length > 0 && (
          <Notice tone="warning">
            The PDF leaves out letters that its fonts lack: {data.unwritten.slice(0, 12).join(' ')}
          </Notice>
        )}
        {failure && !pdf ? (
          <LoadFailure
            title="The preview could not be written."
            error={failure}
            onRetry={damage ? retry : refetch}
          />
        ) : pdf ? (
          <PdfPages pdf={pdf} />
        ) : (
          <Skeleton className="aspect-[210/297] w-full" />
        )}
      </DialogBody>
      <DialogFooter>
        {aside && <div className="mr-auto">{aside}</div>}
        <CommandButton
          command={{
            id: 'paper.print',
            label: 'Print',
            icon: Printer,
            available: data !== undefined,
            run: () =>
              printPdf(data!.bytes).catch((cause) =>
                financeToast.error(cause, 'The print dialog could not be opened'),
              ),
          }}
        />
        <CommandButton
          variant="default"
          command={{
            id: 'paper.download',
            label: 'Download PDF',
            icon: Download,
            available: data !== undefined,
            run: () =>
              saveFile(name!, new Blob([data!.bytes as BlobPart], { type: 'application/pdf' })),
          }}
        />
      </DialogFooter>
    </Dialog>
  )
}
