import type { PDFDocumentLoadingTask, PDFWorker } from 'pdfjs-dist'
import workerSrc from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'

export type { PDFDocumentProxy, PDFPageProxy, RenderTask } from 'pdfjs-dist'

/** Both parts at once: the second is the larger one, and would else be fetched after the first. */
async function startReader() {
  const port = new Worker(workerSrc, { type: 'module' })
  const started = new Promise((resolve, reject) => {
    port.addEventListener('message', resolve, { once: true })
    port.addEventListener('error', () =>
      reject(new Error('The reader of PDFs could not be loaded.')),
    )
  })
  // The build for older devices: a link is often opened on the phone that someone has had for years.
  const [pdfjs] = await Promise.all([import('pdfjs-dist/legacy/build/pdf.mjs'), started])
  return { pdfjs, worker: new pdfjs.PDFWorker({ port: port as never }) as PDFWorker }
}

let reader: ReturnType<typeof startReader> | undefined

/** Starts the reader, so that it waits for the file and not the other way round. */
export function preparePdfReader(): ReturnType<typeof startReader> {
  reader ??= startReader()
  reader.catch(() => {
    // Without a connection; the next call tries again.
    reader = undefined
  })
  return reader
}

/** Opens a PDF by its address, page by page as they are needed, or from its bytes. */
export async function openPdf(source: string | Uint8Array): Promise<PDFDocumentLoadingTask> {
  const { pdfjs, worker } = await preparePdfReader()
  const parts = new URL(`/assets/pdf-${pdfjs.version}/`, location.href).href
  return pdfjs.getDocument({
    ...(typeof source === 'string' ? { url: source } : { data: source.slice() }),
    worker,
    cMapUrl: `${parts}cmaps/`,
    standardFontDataUrl: `${parts}standard_fonts/`,
    wasmUrl: `${parts}wasm/`,
    iccUrl: `${parts}iccs/`,
    verbosity: pdfjs.VerbosityLevel.ERRORS,
  })
}
