import { useEffect, useState } from 'react'
import { PdfPages } from '#core/pdf/PdfPages.tsx'
import { usePdf } from '#core/pdf/usePdf.ts'
import type { PreviewKind } from '#lib/fileKind.ts'
import type { FileAddress } from '../media/fileAddress.ts'
import { PreviewFailure, PreviewWaiting } from './PreviewState.tsx'
import { SpreadsheetPreview } from './SpreadsheetPreview.tsx'
import { WordPreview } from './WordPreview.tsx'

interface FilePreviewProps {
  kind: PreviewKind
  name: string | undefined
  address: FileAddress
}

const frameClass = 'max-h-[60vh] overflow-auto'

/** What a file holds, within the text. */
export default function FilePreview({ kind, name, address }: FilePreviewProps) {
  const { url, error } = address
  if (!url) {
    return error ? (
      <PreviewFailure>The file can’t be loaded right now.</PreviewFailure>
    ) : (
      <PreviewWaiting>Loading…</PreviewWaiting>
    )
  }
  const label = name ? `Preview of ${name}` : 'Preview'
  switch (kind) {
    case 'pdf':
      return <PdfPreview url={url} label={label} />
    case 'image':
      return <img src={url} alt={name ?? ''} className="mx-auto my-0! max-h-[60vh] rounded-none!" />
    case 'video':
      return (
        // biome-ignore lint/a11y/useMediaCaption: people upload their own recordings.
        <video src={url} controls aria-label={label} className="max-h-[60vh] w-full bg-black" />
      )
    case 'audio':
      return (
        // biome-ignore lint/a11y/useMediaCaption: people upload their own recordings.
        <audio src={url} controls aria-label={label} className="w-full p-2" />
      )
    default:
      return <BytesPreview kind={kind} name={name} url={url} />
  }
}

function PdfPreview({ url, label }: { url: string; label: string }) {
  // An address that is signed anew names the same file.
  const [first] = useState(url)
  const { pdf, error } = usePdf(first)
  if (error) return <PreviewFailure>{error.message}</PreviewFailure>
  return (
    <section aria-label={label} className={`${frameClass} bg-muted p-4`}>
      {pdf ? <PdfPages pdf={pdf} /> : <PreviewWaiting>Loading…</PreviewWaiting>}
    </section>
  )
}

function BytesPreview({ kind, name, url }: { kind: PreviewKind; name?: string; url: string }) {
  const [address] = useState(url)
  const [bytes, setBytes] = useState<ArrayBuffer>()
  const [failure, setFailure] = useState<string>()
  useEffect(() => {
    const leaving = new AbortController()
    const load = async () => {
      const response = await fetch(address, { signal: leaving.signal })
      if (!response.ok) throw new Error(`The file can’t be loaded (${response.status}).`)
      setBytes(await response.arrayBuffer())
    }
    load().catch((error: Error) => {
      if (!leaving.signal.aborted) setFailure(error.message)
    })
    return () => leaving.abort()
  }, [address])

  if (failure) return <PreviewFailure>{failure}</PreviewFailure>
  if (!bytes) return <PreviewWaiting>Loading…</PreviewWaiting>
  if (kind === 'docx') return <WordPreview bytes={bytes} name={name} />
  if (kind === 'spreadsheet') return <SpreadsheetPreview bytes={bytes} name={name} />
  return (
    <pre className={`${frameClass} m-0! whitespace-pre-wrap rounded-none! text-xs`}>
      {new TextDecoder().decode(bytes)}
    </pre>
  )
}
