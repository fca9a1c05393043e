/*
 * Turns a shared page into a PDF and hands it to the browser as a download. Pictures are loaded
 * first, because the blocks are built with them, and then the title and all sections are written
 * as one document.
 */
import { saveFile } from '#core/files/saveFile.ts'
import { loadPictures } from '#core/papers/loadPictures.ts'
import type { OfferlyPage } from '#lib/offerly/page.ts'
import { type Block, defaultFooter } from '#lib/papers/paper.ts'
import { writePdf } from '#lib/papers/writePdf.ts'
import { toBlocks } from '#lib/richText/toPaper.ts'
import { fileNamePart } from '#lib/text.ts'
import { readableOnWhite } from '#lib/trade/papers/paperColors.ts'

/**
 * The page title has level 1 and section titles level 2, so a heading inside a text becomes level
 * 3 whatever it was, even a level 1.
 */
const belowSection = (block: Block): Block =>
  block.kind === 'heading' ? { ...block, level: 3 } : block

/** The page as a file, with real text. */
export async function savePage(page: OfferlyPage): Promise<void> {
  const { title, company, footer, sections } = page
  // Without an accent both colour options are left out of the call below.
  const accent = page.accent && readableOnWhite(page.accent)
  // Gathers all bodies so that one call loads every picture. The nodes are the same objects as in
  // the sections, not copies, which lets the blocks look up their picture by node.
  const texts = sections.flatMap(({ body }) => body?.content ?? [])
  const pictures = await loadPictures({ type: 'doc', content: texts })
  const { bytes } = await writePdf({
    title,
    author: company,
    face: 'sans',
    header: { start: company },
    footer: { start: footer ?? '', ...defaultFooter },
    ...(accent && { colour: accent, linkColour: accent }),
    blocks: [
      { kind: 'heading', level: 1, text: title },
      ...sections.flatMap((section): Block[] => [
        { kind: 'heading', level: 2, text: section.title },
        ...(section.body
          ? toBlocks(section.body, { pictureOf: (node) => pictures.get(node) }).map(belowSection)
          : []),
      ]),
    ],
  })
  const file = new Blob([bytes as BlobPart], { type: 'application/pdf' })
  // A title that leaves no usable name gives "page.pdf".
  saveFile(`${fileNamePart(title) || 'page'}.pdf`, file)
}
