import { requireModestDocx } from '#lib/requireModestDocx.ts'
import { PreviewFailure, PreviewWaiting } from './PreviewState.tsx'
import { useConverted } from './useConverted.ts'

interface WordPreviewProps {
  bytes: ArrayBuffer
  name?: string
}

async function toHtml(bytes: ArrayBuffer): Promise<string> {
  requireModestDocx(new Uint8Array(bytes))
  const [{ default: mammoth }, { sanitizePreviewHtml }] = await Promise.all([
    import('mammoth'),
    import('./sanitizePreviewHtml.ts'),
  ])
  const { value } = await mammoth.convertToHtml({ arrayBuffer: bytes })
  return value ? sanitizePreviewHtml(value) : '<p><em>Empty document.</em></p>'
}

/** A Word document as it reads, without its pages. */
export function WordPreview({ bytes, name }: WordPreviewProps) {
  const { result, failure } = useConverted(bytes, toHtml, 'Could not render document')
  if (failure) return <PreviewFailure>{failure}</PreviewFailure>
  if (result === undefined) return <PreviewWaiting>Rendering document…</PreviewWaiting>
  return (
    <section
      aria-label={name ? `Preview of ${name}` : 'Document preview'}
      className="max-h-[60vh] overflow-auto px-6 py-4 [&>:first-child]:mt-0!"
      // biome-ignore lint/security/noDangerouslySetInnerHtml: only what the allow-list lets through.
      dangerouslySetInnerHTML={{ __html: result }}
    />
  )
}
