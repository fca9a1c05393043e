import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { conditionOperators } from '#lib/richText/fillIn.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { splitTexts, withVariables } from '#lib/richText/splitTexts.ts'
import { type FieldType, fieldTypeLabel, isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { pricingTable } from '../pricing/pricingTable.ts'

export interface Template {
  id: string
  title: string
  description: string
  category: string
  /** An emoji. */
  icon: string
  /** Who signs: the other side under the name it has in the text, and whoever uses the template. */
  signers: { key: string; name?: string }[]
  content: RichDocument
}

/** The currency and the usual tax, in percent, of whoever sells. */
export interface PriceTerms {
  currency?: string | undefined
  taxRate?: number | undefined
}

/**
 * Templates are Markdown files with a few lines about them on top, and these additions:
 *
 * - `{{client_name}}` is a variable, and `[[client.signature]]` a field that this signer fills.
 * - `:::if deposit not_empty`, some blocks and `:::`, each in a paragraph of its own, are a part that
 *   depends on a variable.
 * - A block of code called `pricing`, or `pricing-20` for 20% tax, is a price table: name | description |
 *   quantity | unit price | discount | "optional".
 */
export function readTemplate(id: string, text: string, terms: PriceTerms = {}): Template {
  const [, head = '', body = ''] = /^---\n([\s\S]*?)\n---\n([\s\S]*)$/.exec(text) ?? []
  const facts = new Map(
    head.split('\n').map((line) => {
      const colon = line.indexOf(':')
      return [line.slice(0, colon).trim(), line.slice(colon + 1).trim()]
    }),
  )
  const about = (name: string) => facts.get(name) ?? ''
  const signers = about('signers')
    .split(',')
    .map((signer) => signer.split('=').map((part) => part.trim()))
    .flatMap(([key, name]) => (key ? [{ key, name }] : []))
  const document = withFields(withVariables(fromMarkdown(body)))
  return {
    id,
    title: about('title'),
    description: about('description'),
    category: about('category'),
    icon: about('icon'),
    signers,
    content: {
      ...document,
      content: withParts((document.content ?? []).map((block) => priced(block, terms))),
    },
  }
}

const withFields = (document: RichDocument) =>
  splitTexts(document, /\[\[(\w+)\.(\w+)\]\]/g, ([, recipientId, fieldType]) => ({
    type: 'formField',
    attrs: {
      fieldId: '',
      fieldType,
      label: fieldTypeLabel(fieldType!),
      required: isSignedByHand(fieldType as FieldType) || fieldType === 'date_signed',
      recipientId,
    },
  }))

function priced(block: RichNode, { currency = 'USD', taxRate }: PriceTerms): RichNode {
  const [, tax] = /^pricing(?:-([\d.]+))?$/.exec(String(block.attrs?.language)) ?? [undefined]
  if (block.type !== 'codeBlock' || !String(block.attrs?.language).startsWith('pricing'))
    return block
  const items = (block.content?.[0]?.text ?? '').split('\n').map((line) => {
    const [name = '', description = '', quantity, price, discount, optional] = line
      .split('|')
      .map((part) => part.trim())
    return {
      name,
      description,
      quantity: Number(quantity),
      unitPrice: Number(price),
      discount: Number(discount),
      isOptional: optional === 'optional',
      selected: false,
    }
  })
  // A template without tax is for what is sold without it.
  return pricingTable(items, currency, tax ? (taxRate ?? Number(tax)) : 0)
}

/** Puts the blocks between ":::if …" and ":::" into a part that depends on a variable. */
function withParts(blocks: readonly RichNode[]): RichNode[] {
  const parts: RichNode[] = []
  let open: RichNode | undefined
  for (const block of blocks) {
    const text = block.type === 'paragraph' ? (block.content?.[0]?.text ?? '') : ''
    const [, variable, operator, value = ''] = /^:::if (\w+) (\w+) ?(.*)$/.exec(text) ?? []
    if (variable && conditionOperators.some((one) => one.value === operator)) {
      open = { type: 'conditional', attrs: { variable, operator, value }, content: [] }
      parts.push(open)
    } else if (text === ':::') open = undefined
    else (open?.content ?? parts).push(block)
  }
  return parts
}
