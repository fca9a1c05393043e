import type { NewField, NewSigner } from '#apps/inkseal/public.ts'
import type { PdfFile } from '#lib/papers/drawPdf.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { type Place, type Size, storedPlace } from '#lib/signing/places.ts'
import type { PlacedField } from './placedFields.ts'
import type { DocumentRecipient } from './recipients.ts'

export interface SigningPlan {
  signers: DocumentRecipient[]
  /** They get the signed document. */
  copies: DocumentRecipient[]
  /** Signers for whom the text has no place to sign: they get one at its end. */
  withoutPlace: DocumentRecipient[]
  /** What has to be put right before the document can go out. */
  problems: string[]
}

const namesOf = (people: readonly DocumentRecipient[]) =>
  new Intl.ListFormat('en').format(people.map(({ name }) => name))

/** Whether a document can be signed, by whom, and where. */
export function planSigning(
  recipients: readonly DocumentRecipient[],
  fields: readonly PlacedField[],
  { content = [] }: RichDocument,
): SigningPlan {
  const isBlank = content.every(({ type, content }) => type === 'paragraph' && !content?.length)
  const signers = recipients.filter(({ role }) => role === 'signer' || !role)
  const copies = recipients.filter((recipient) => !signers.includes(recipient))
  const unreachable = recipients.filter(({ email }) => !/^\S+@\S+$/.test(email.trim()))
  const ids = new Set(signers.map(({ id }) => id))
  const ownerless = fields.filter(({ recipientId }) => !ids.has(recipientId)).length
  const places = fields.filter(({ type }) => type === 'signature')
  return {
    signers,
    copies,
    withoutPlace: signers.filter(({ id }) => !places.some(({ recipientId }) => recipientId === id)),
    problems: [
      ...(isBlank ? ['The document is empty.'] : []),
      ...(signers.length === 0 ? ['Nobody is asked to sign yet.'] : []),
      ...(unreachable.length > 0
        ? [`${namesOf(unreachable)}: the e-mail address is missing.`]
        : []),
      ...(signers.length > 0 && ownerless > 0
        ? [`${ownerless === 1 ? 'One field belongs' : `${ownerless} fields belong`} to no signer.`]
        : []),
    ],
  }
}

const place = (page: Size, { x, y, width, height }: Place) =>
  storedPlace(page, { x, y, width, height })

/**
 * The people of an agreement, each with their fields where the PDF has them. `page` is its size in
 * points.
 */
export function agreementSigners(
  { signers, copies, withoutPlace }: SigningPlan,
  fields: readonly PlacedField[],
  pdf: Pick<PdfFile, 'fields' | 'signing'>,
  page: Size,
): NewSigner[] {
  const placed = pdf.fields.flatMap((found) => {
    const field = fields.find(({ id }) => id === found.id)
    return field ? [{ ...field, ...found }] : []
  })
  const own = (recipientId: string): NewField[] =>
    placed
      .filter((field) => field.recipientId === recipientId)
      .map((field) => ({
        field_type: field.type,
        page_number: field.page,
        ...place(page, field),
        label: field.label,
        // A signature that may be left out is none.
        required: field.required || isSignedByHand(field.type),
        ...(field.placeholder && { placeholder: field.placeholder }),
        ...(field.value && !isSignedByHand(field.type) && { default_value: field.value }),
        options: field.options.split(/[\n,]/).flatMap((option) => option.trim() || []),
      }))
  const atTheEnd = (recipient: DocumentRecipient): NewField[] => {
    const party = withoutPlace.indexOf(recipient)
    return pdf.signing
      .filter((found) => found.party === party && found.field !== 'name')
      .map((found) => ({
        field_type: found.field === 'date' ? 'date_signed' : 'signature',
        page_number: found.page,
        ...place(page, found),
        label: found.field === 'date' ? 'Date' : 'Signature',
        required: true,
      }))
  }
  const person = ({ name, email }: DocumentRecipient) => ({ name, email: email.trim() })
  return [
    ...signers.map((signer, i) => ({
      ...person(signer),
      role: 'signer',
      order_position: i,
      fields: [...own(signer.id), ...atTheEnd(signer)],
    })),
    ...copies.map((copy, i) => ({
      ...person(copy),
      role: 'cc',
      order_position: signers.length + i,
      fields: [],
    })),
  ]
}
