import { documentPage } from '#lib/documents/documentPage.ts'
import { documentValues } from '#lib/documents/recipientVariables.ts'
import { type Block, type Paper, pageSize } from '#lib/papers/paper.ts'
import { plainText } from '#lib/papers/words.ts'
import { writePdf } from '#lib/papers/writePdf.ts'
import { type RichDocument, textAttribute } from '#lib/richText/document.ts'
import { fillIn, type Variables } from '#lib/richText/fillIn.ts'
import { toPaper } from '#lib/richText/toPaper.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'
import { pdfText } from '../ai/pdfText.ts'
import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { objectStoreOf } from '../files/objectStoreOf.ts'
import { presign } from '../files/presign.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { digestOf } from './agreementFile.ts'
import { readsAs } from './readsAs.ts'

interface Contract {
  id: string
  workspace_id: string
}

/**
 * A contract's PDF is made on its sender's page, who could send any other. So it is read before it goes out: it is the
 * file that was approved, or says what the approved text says.
 */
export async function requireApprovedFile(
  host: FunctionHost,
  contract: Contract,
  agreementId: string,
  pdf: Uint8Array,
) {
  const db = asService(host)
  const text = dataOf(
    await db
      .from('scrivana_documents')
      .select('id, title, content, variables, page_size, margin_size, watermark')
      .match({ record_table: 'pactora_contracts', record_id: contract.id })
      .maybeSingle(),
  )
  const isApproved = text
    ? await saysText(db, agreementId, text, pdf)
    : await isFileOf(host, contract, pdf)
  if (!isApproved) {
    throw new Refusal(
      409,
      'not_approved',
      'This file doesn’t say what was approved. Send the contract anew, from the contract itself.',
    )
  }
}

async function isFileOf(host: FunctionHost, contract: Contract, pdf: Uint8Array): Promise<boolean> {
  const files = dataOf(
    await asService(host)
      .from('pactora_attachments')
      .select('file_key')
      .match({ contract_id: contract.id, kind: 'contract' }),
  )
  for (const { file_key } of files) {
    const path = `${contract.workspace_id}/pactora/${file_key}`
    const stored = await host.fetch(
      presign(objectStoreOf(host), { method: 'GET', path, expiresIn: 300 }),
    )
    if (stored.ok && digestOf(new Uint8Array(await stored.arrayBuffer())) === digestOf(pdf)) {
      return true
    }
  }
  return false
}

interface ContractText {
  id: string
  title: string | null
  content: unknown
  variables: unknown
  page_size: string
  margin_size: string
  watermark: string | null
}

const mostPages = 1000
/** Stands for the text of a page, to tell what is around it. */
const place = '¦'
/** Stands for every picture: those say nothing. */
const dot =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

async function saysText(
  db: Client,
  agreementId: string,
  text: ContractText,
  pdf: Uint8Array,
): Promise<boolean> {
  const [agreement, recipients] = await Promise.all([
    db.from('inkseal_documents').select('created_by').eq('id', agreementId).single(),
    db
      .from('scrivana_recipients')
      .select('id, name, email, role')
      .eq('document_id', text.id)
      .order('created_at')
      .order('id'),
  ])
  const people = dataOf(recipients)
  const looks = dataOf(
    await db
      .from('booking_page_branding')
      .select('document_font, document_company_name, footer_text, hide_powered_by')
      .eq('user_id', dataOf(agreement).created_by ?? '')
      .maybeSingle(),
  )
  const page = documentPage(text, {
    font_family: looks?.document_font ?? 'sans',
    company_name: looks?.document_company_name ?? '',
    footer_text: looks?.footer_text ?? null,
    hide_powered_by: looks?.hide_powered_by ?? false,
  })
  const content = fillIn(
    (text.content ?? { type: 'doc' }) as RichDocument,
    documentValues(text.variables as Variables, people),
  )

  const asides: string[] = []
  const withPlace = new Set<string | undefined>()
  walkDoc(content, (node) => {
    // What can't be drawn is described instead.
    const source = textAttribute(node, 'latex') ?? textAttribute(node, 'source')
    if (source && /^(equation|diagram)$/.test(node.type)) asides.push(source)
    const description = textAttribute(node, 'alt') ?? textAttribute(node, 'title')
    if (node.type === 'image' && description) asides.push(`[${description}]`)
    if (node.type === 'formField' && textAttribute(node, 'fieldType') === 'signature') {
      withPlace.add(textAttribute(node, 'recipientId'))
    }
  })
  const { blocks } = toPaper(content, {
    title: '',
    pictureOf: () => dot,
    blocksOf: ({ type }) => (/^(equation|diagram)$/.test(type) ? [] : undefined),
  })
  const parties = people.filter(
    ({ id, role }) => (role === 'signer' || !role) && !withPlace.has(id),
  )
  const signatures: Block[] = parties.length > 0 ? [{ kind: 'signatures', parties }] : []
  const heads = blocks.flatMap((block) =>
    block.kind === 'table' ? block.columns.map(({ title = '' }) => plainText(title)).join('') : [],
  )

  const { pages } = await pdfText(pdf.slice(), mostPages)
  const read = async (paper: Partial<Paper>) => {
    const { bytes } = await writePdf({ title: '', ...page, blocks: [], ...paper })
    return (await pdfText(bytes, mostPages)).pages
  }
  const around = await read({
    blocks: pages.flatMap((_, i): Block[] => [
      ...(i > 0 ? [{ kind: 'pageBreak' } as const] : []),
      { kind: 'paragraph', text: place },
    ]),
  })
  // As wide as the page, so that lines break alike, and as tall as a PDF's page can be.
  const approved = await read({
    size: [pageSize(page).width, 5000],
    header: {},
    footer: {},
    watermark: undefined,
    blocks: [...blocks, ...signatures],
  })
  return readsAs(pages, approved.join(''), {
    around: around.map((one) => one.split(place)),
    heads,
    asides,
  })
}
