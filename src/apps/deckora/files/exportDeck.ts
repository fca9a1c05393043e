/*
 * Turns the open deck into a download: a PowerPoint file with or without notes, a PDF, or
 * pictures. One toast id runs through the export, so the loading text gives way to progress, then
 * to a warning, a success or an error. The larger writers are imported only once their kind is
 * asked for. What throws inside the try ends in the error toast instead of reaching the caller.
 */
import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import type { DeckControl } from '../editor/deckControl.ts'

/**
 * Each run of characters that file systems refuse becomes one space: "a/b" gives "a b", and "???"
 * leaves nothing, so it gives "Presentation".
 */
const nameOf = (title: string) => title.replace(/[\\/:*?"<>|]+/g, ' ').trim() || 'Presentation'

/**
 * A canvas that can't be encoded calls back with null and doesn't throw, so that case is turned
 * into a rejection.
 */
const toBlob = (canvas: HTMLCanvasElement, type: string) =>
  new Promise<Blob>((done, fail) =>
    canvas.toBlob(
      (file) => (file ? done(file) : fail(new Error('The slide could not be drawn.'))),
      type,
      0.92,
    ),
  )

/** Hands over the deck as a file, and says how far it is. */
export async function exportDeck(
  deck: DeckControl,
  kind: 'pptx' | 'bare' | 'pdf' | 'png',
): Promise<void> {
  const { slides, deck: row, theme } = deck.lists()
  const name = nameOf(row.title)
  const id = toast.loading('Preparing the file...')
  const tell = (text: string) => toast.loading(text, { id })
  try {
    if (kind === 'pptx' || kind === 'bare') {
      const { exportDeckToPptx } = await import('./exportDeckToPptx.ts')
      const { file, missing } = await exportDeckToPptx(slides, row.title, theme, {
        onProgress: tell,
        includeNotes: kind === 'pptx',
      })
      saveFile(`${name}.pptx`, file)
      // The file is saved even with gaps, and the warning replaces the success toast, hence the
      // return. Of seven gaps, five are listed, followed by "and 2 more".
      if (missing.length) {
        const list = missing.slice(0, 5).map(({ slide, what }) => `slide ${slide}: ${what}`)
        toast.warning('The file lacks something', {
          id,
          description:
            list.join(', ') + (missing.length > 5 ? ` and ${missing.length - 5} more` : ''),
        })
        return
      }
    } else {
      const { captureSlideImage } = await import('./capture.tsx')
      if (kind === 'pdf') {
        const { jsPDF } = await import('jspdf')
        const file = new jsPDF({
          orientation: 'landscape',
          unit: 'px',
          format: [1920, 1080],
          hotfixes: ['px_scaling'],
        })
        file.setProperties({ title: row.title })
        for (const [i, slide] of slides.entries()) {
          tell(`Processing slide ${i + 1} of ${slides.length}...`)
          const canvas = await captureSlideImage(slide, 1.5)
          // A new jsPDF document already has its first page, so only later slides add one.
          if (i > 0) file.addPage([1920, 1080], 'landscape')
          file.addImage(
            canvas.toDataURL('image/jpeg', 0.92),
            'JPEG',
            0,
            0,
            1920,
            1080,
            undefined,
            'FAST',
          )
        }
        saveFile(`${name}.pdf`, file.output('blob'))
      } else {
        const { zipSync } = await import('fflate')
        const files: Record<string, Uint8Array> = {}
        for (const [i, slide] of slides.entries()) {
          tell(`Processing slide ${i + 1} of ${slides.length}...`)
          const picture = await toBlob(await captureSlideImage(slide, 1), 'image/png')
          if (slides.length === 1) saveFile(`${name}.png`, picture)
          // Padding keeps the slides in order when sorted by name: 002.png comes before 010.png.
          files[`${String(i + 1).padStart(3, '0')}.png`] = new Uint8Array(
            await picture.arrayBuffer(),
          )
        }
        if (slides.length > 1) {
          // Level 0 only stores the pictures, since PNG data is already compressed.
          saveFile(
            `${name}.zip`,
            new Blob([zipSync(files, { level: 0 }) as BlobPart], { type: 'application/zip' }),
          )
        }
      }
    }
    toast.success('The file is ready', { id })
  } catch (error) {
    toast.error('The file could not be made', { id, description: (error as Error).message })
  }
}
