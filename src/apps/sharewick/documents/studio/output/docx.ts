import type * as Docx from 'docx'
import { pageCount, pageNumber } from '#lib/papers/paper.ts'
import { docxFile } from '#lib/papers/writeDocx.ts'
import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { isVariable } from '#lib/templates/variable.ts'
import type { ResolvedSignatory } from './signatories.ts'

/** In half-points: a text, a title, another heading. */
const sizes = { body: 21, title: 32, heading: 23 }
/** All lengths are twentieths of a point. */
const usualSpacing = { before: 0, after: 140, line: 276 }
const numbering = 'ds-numbering'

/** Lets a word processor carry on where the studio ends. */
export async function buildStudioDocx(
  document: RichDocument,
  title: string,
  signatories: readonly ResolvedSignatory[],
): Promise<Uint8Array> {
  const docx = await import('docx')
  const paper = {
    title,
    author: 'Sharewick Contract Studio',
    margin: 25.4,
    footer: { center: ['Page ', pageNumber, ' of ', pageCount] },
  }
  const body = [
    ...toDocxParagraphs(docx, document),
    ...docxSignatureBlocks(docx, signatories),
  ] as const
  const level = {
    level: 0,
    format: docx.LevelFormat.LOWER_LETTER,
    text: '(%1)',
    alignment: docx.AlignmentType.START,
    style: { paragraph: { indent: { left: 720, hanging: 360 } } },
  }
  return docxFile(docx, paper, body, [{ reference: numbering, levels: [level] }])
}

type Look = Pick<Docx.IRunOptions, 'size' | 'bold' | 'italics'>

export function toDocxParagraphs(docx: typeof Docx, document: RichNode): Docx.Paragraph[] {
  const { AlignmentType, HeadingLevel, Paragraph } = docx
  let lists = 0
  const justified = (node: RichNode, options: Docx.IParagraphOptions = {}, look: Look = {}) =>
    new Paragraph({
      alignment: AlignmentType.JUSTIFIED,
      spacing: usualSpacing,
      ...options,
      children: toDocxRuns(docx, node, look),
    })
  const childrenOf = (
    node: RichNode,
    paragraph: (child: RichNode) => Docx.Paragraph,
  ): Docx.Paragraph[] =>
    (node.content ?? []).flatMap((child) =>
      child.type === 'paragraph' ? [paragraph(child)] : blocksOf(child),
    )

  const blocksOf = (node: RichNode): Docx.Paragraph[] => {
    switch (node.type) {
      case 'paragraph':
        return [justified(node)]
      case 'heading': {
        const isTitle = Number(node.attrs?.level) === 1
        const level = Number(node.attrs?.level) === 3 ? 'HEADING_3' : 'HEADING_2'
        return [
          new Paragraph({
            // By its level the word processor lists it in the outline.
            heading: HeadingLevel[isTitle ? 'HEADING_1' : level],
            alignment: AlignmentType.CENTER,
            spacing: isTitle ? { before: 0, after: 120 } : { before: 120, after: 240 },
            children: toDocxRuns(docx, node, {
              bold: true,
              size: isTitle ? sizes.title : sizes.heading,
            }),
          }),
        ]
      }
      case 'blockquote':
        return childrenOf(node, (child) =>
          justified(child, { indent: { left: 567, right: 567 } }, { italics: true }),
        )
      case 'bulletList':
      case 'orderedList': {
        // A count of its own, or a second list would go on with the letters of the first.
        lists += 1
        const instance = lists
        const mark: Docx.IParagraphOptions =
          node.type === 'bulletList'
            ? { bullet: { level: 0 } }
            : { numbering: { reference: numbering, level: 0, instance } }
        return (node.content ?? []).flatMap((item) =>
          childrenOf(item, (child) =>
            justified(child, { ...mark, spacing: { before: 60, after: 0 } }),
          ),
        )
      }
      case 'horizontalRule':
        return [new Paragraph({ pageBreakBefore: true, spacing: { before: 0, after: 0 } })]
      default:
        return (node.content ?? []).flatMap(blocksOf)
    }
  }
  return blocksOf(document)
}

/** The runs of one paragraph, of which there is always one. */
export function toDocxRuns(docx: typeof Docx, node: RichNode, look: Look = {}): Docx.TextRun[] {
  const { TextRun } = docx
  const runsIn = (parent: RichNode): Docx.TextRun[] =>
    (parent.content ?? []).flatMap((child): Docx.TextRun[] => {
      if (child.type === 'hardBreak') return [new TextRun({ ...look, break: 1 })]
      if (isVariable(child)) {
        const key = textAttribute(child, 'key') ?? ''
        return [new TextRun({ size: sizes.body, ...look, italics: true, text: `{{${key}}}` })]
      }
      if (child.type !== 'text') return runsIn(child)
      const marks = new Set(child.marks?.map(({ type }) => type))
      return [
        new TextRun({
          size: sizes.body,
          ...look,
          ...((marks.has('bold') || marks.has('strong')) && { bold: true }),
          ...((marks.has('italic') || marks.has('em')) && { italics: true }),
          ...(marks.has('underline') && { underline: { type: 'single' } }),
          ...(marks.has('strike') && { strike: true }),
          text: child.text,
        }),
      ]
    })
  const runs = runsIn(node)
  return runs.length > 0 ? runs : [new TextRun({ ...look, text: '' })]
}

export function docxSignatureBlocks(
  docx: typeof Docx,
  signatories: readonly ResolvedSignatory[],
): Docx.Paragraph[] {
  if (signatories.length === 0) return []
  /** Plain words, then bold ones. All but the last line of a block stay with the next on one page. */
  const line = (before: number, after: number, words: string, strong = '', keepNext = true) =>
    new docx.Paragraph({
      spacing: { before, after },
      keepNext,
      children: [
        ...(words ? [new docx.TextRun({ size: sizes.body, text: words })] : []),
        ...(strong ? [new docx.TextRun({ size: sizes.body, bold: true, text: strong })] : []),
      ],
    })
  return [
    line(480, 120, '', 'SIGNATURES'),
    ...signatories.flatMap(({ key, name, role, title, entity }) => [
      ...(entity ? [line(360, 0, 'For and on behalf of ', entity)] : []),
      line(entity ? 360 : 480, 60, '_'.repeat(31)),
      line(40, 0, 'Name: ', name || key),
      ...(title ? [line(40, 0, `Title: ${title}`)] : []),
      ...(!title && !entity && role ? [line(40, 0, role)] : []),
      line(40, 120, `Date: ${'_'.repeat(18)}`, '', false),
    ]),
  ]
}
