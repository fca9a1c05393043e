import { ExternalLink, ImageOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { PdfPages } from '#core/pdf/PdfPages.tsx'
import { usePdf } from '#core/pdf/usePdf.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useActiveCompany } from '../frame/useCompanies.ts'

/** It scrolls by itself, so that what is typed stays beside it. */
const frame =
  'max-h-[calc(100dvh-12rem)] min-h-48 overflow-auto rounded-lg border bg-muted max-lg:max-h-[45dvh]'

interface SheetProps {
  url: string
  isPdf: boolean
}

function Sheet({ url, isPdf }: SheetProps) {
  const { pdf, error } = usePdf(isPdf ? url : null)
  const [isBroken, setIsBroken] = useState(false)
  if (error || isBroken) {
    return (
      <div className={frame}>
        <EmptyHint
          icon={ImageOff}
          title="No preview"
          hint="This file can't be shown here. It is kept with the expense all the same."
        />
      </div>
    )
  }
  return (
    <div className={frame}>
      {!isPdf ? (
        <a href={url} target="_blank" rel="noopener noreferrer" title="Open in full size">
          <img src={url} alt="The receipt" className="w-full" onError={() => setIsBroken(true)} />
        </a>
      ) : pdf ? (
        <PdfPages pdf={pdf} />
      ) : (
        <Skeleton className="aspect-[210/297] w-full" />
      )}
    </div>
  )
}

/** A receipt that was chosen and isn't stored yet. */
export function ChosenReceipt({ file }: { file: File }) {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    const address = URL.createObjectURL(file)
    setUrl(address)
    return () => URL.revokeObjectURL(address)
  }, [file])
  return url && <Sheet key={url} url={url} isPdf={file.type === 'application/pdf'} />
}

/** The stored receipt of an expense. */
export function StoredReceipt({ path }: { path: string }) {
  const workspaceId = useActiveCompany()?.workspace_id
  const { url, error } = useSignedStorageUrl({ workspaceId, app: 'fiscora', key: path })
  if (error) {
    return (
      <div className={frame}>
        <EmptyHint icon={ImageOff} title="The receipt could not be opened" hint={error.message} />
      </div>
    )
  }
  if (!url) return <Skeleton className="aspect-[3/4] w-full" />
  return (
    <div className="grid gap-2">
      <Sheet url={url} isPdf={/\.pdf$/i.test(path)} />
      <a
        href={url}
        target="_blank"
        rel="noopener noreferrer"
        className="flex items-center gap-1.5 justify-self-end text-primary text-xs hover:underline"
      >
        Open the original <ExternalLink aria-hidden className="size-3.5" />
      </a>
    </div>
  )
}
