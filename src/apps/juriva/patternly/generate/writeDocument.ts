/*
 * Turns a document whose values are already filled in into a file. writeDocument picks the way by
 * format: a PDF is laid out by paperOf first, Word takes the rich text as it is, and HTML comes
 * from htmlOf. saveDocument runs it and then offers the result for download under a name made from
 * the title. All three formats fill in missing names of signers through the same helper, so they
 * name them alike.
 */
import { saveFile } from '#core/files/saveFile.ts'
import { type PaperFormat, paperTypes, warnOfUnwritten } from '#core/papers/savePaper.ts'
import type { Paper } from '#lib/papers/paper.ts'
import { isObject, readFilled, readList } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { toBlocks } from '#lib/richText/toPaper.ts'
import {
  appendSignatureBlocks,
  renderTemplateHtml,
  type SigningParty,
} from '#lib/templates/html.ts'
import { capitalize, fileNamePart } from '#lib/text.ts'

export interface WrittenDocument {
  title: string
  language: string
  /** With its values in it. */
  body: RichDocument
  parties: readonly SigningParty[]
}

/**
 * Takes stored data of any shape: entries that are not objects are dropped, and a missing key or
 * name becomes an empty string, so that `signing` can work with both.
 */
export const readParties = (stored: unknown): SigningParty[] =>
  readList(stored).flatMap((party) =>
    isObject(party)
      ? [
          {
            key: readFilled(party.key) ?? '',
            name: readFilled(party.name) ?? '',
            email: readFilled(party.email),
            role: readFilled(party.role),
          },
        ]
      : [],
  )

/** Whoever has no name yet signs as what the template calls them: "Party 1". */
const signing = (parties: readonly SigningParty[]): SigningParty[] =>
  parties.map((party) => ({
    ...party,
    name: party.name || capitalize(party.key.replaceAll('_', ' ')),
  }))

/** The same document in each format, as its text stands: nothing is filled in again. */
export async function writeDocument(document: WrittenDocument, format: PaperFormat): Promise<Blob> {
  const type = paperTypes[format]
  if (format === 'pdf') {
    // Imported only here, so the PDF writer is not loaded until someone needs it. The Word
    // renderer below is treated the same way.
    const { writePdf } = await import('#lib/papers/writePdf.ts')
    const pdf = await writePdf(paperOf(document))
    warnOfUnwritten(pdf)
    return new Blob([pdf.bytes as BlobPart], { type })
  }
  const { title, language, body, parties } = document
  if (format === 'docx') {
    const { renderTemplateDocx } = await import('#lib/templates/docx.ts')
    const options = { title, language, signatureParties: signing(parties), hasOwnLists: true }
    return new Blob([(await renderTemplateDocx(body, options)) as BlobPart], { type })
  }
  return new Blob([htmlOf(document)], { type })
}

export const htmlOf = ({ title, language, body, parties }: WrittenDocument): string =>
  appendSignatureBlocks(renderTemplateHtml(body, { title, language }), signing(parties))

/** As its PDF is written. */
export function paperOf({ title, language, body, parties }: WrittenDocument): Paper {
  // Paragraphs are justified unless they have an alignment of their own: the block is spread last,
  // so its `align` wins.
  const text = toBlocks(body).map((block) =>
    block.kind === 'paragraph' ? ({ align: 'justify', ...block } as const) : block,
  )
  // The title is set above the text as a centred heading, and the part for signatures is left out
  // when there are no parties.
  return {
    title,
    author: 'Orvane Patternly',
    language,
    margin: 20,
    blocks: [
      { kind: 'heading', level: 1, text: title, align: 'center' },
      ...text,
      ...(parties.length > 0
        ? ([
            { kind: 'heading', level: 2, text: 'Signatures' },
            {
              kind: 'signatures',
              parties: signing(parties).map(({ name, role }) => ({ heading: role, name })),
            },
          ] as const)
        : []),
    ],
  }
}

/**
 * If nothing usable is left of the title, the file is called document.pdf, or the like for another
 * format.
 */
export const documentFileName = (title: string, format: PaperFormat) =>
  `${fileNamePart(title) || 'document'}.${format}`

/** Hands a document over as a file, and gives it, so that it can be saved once more. */
export async function saveDocument(document: WrittenDocument, format: PaperFormat): Promise<Blob> {
  // Must finish before the file is offered: if writing fails, the error goes to the caller and no
  // download starts.
  const file = await writeDocument(document, format)
  saveFile(documentFileName(document.title, format), file)
  return file
}
