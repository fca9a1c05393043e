/*
 * Writes a document anew as a PDF and makes an agreement of it, with signature fields where the
 * PDF writer reported signing places. Callers ask canBeSigned first, because haveSigned doesn't
 * check for parties or addresses itself. The steps depend on each other: the places come from the
 * written PDF, and the stored file's details go into the agreement.
 */
import { createAgreement, type NewSigner, storeAgreementFile } from '#apps/inkseal/public.ts'
import { supabase } from '#core/data/client.ts'
import { write } from '#core/data/write.ts'
import { warnOfUnwritten } from '#core/papers/savePaper.ts'
import { pageSize } from '#lib/papers/paper.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { storedPlace } from '#lib/signing/places.ts'
import { documentFileName, paperOf, readParties } from '../generate/writeDocument.ts'
import type { GeneratedDocument } from '../records/documents.ts'

/**
 * An inch is 72 points and 25.4 millimetres, so a width of 210 mm comes to about 595 points.
 */
const pointsPerMillimetre = 72 / 25.4

/** Whether everybody who signs a document can be written to. */
export function canBeSigned({ signature_required, signature_parties }: GeneratedDocument) {
  // The length is checked as well, since every() is true for an empty list.
  const parties = readParties(signature_parties)
  return signature_required && parties.length > 0 && parties.every(({ email }) => email)
}

/** Hands a document to the e-signature app, with a field where each party signs. Gives the id of the draft, to be sent there. */
export const haveSigned = (document: GeneratedDocument): Promise<string> =>
  write({
    run: async () => {
      const { id, workspace_id, title, language, signature_parties, is_personal } = document
      const { data } = await supabase
        .from('patternly_generated_documents')
        .select('body_tiptap')
        .eq('id', id)
        .single()
        .throwOnError()
      const parties = readParties(signature_parties)
      const body = data.body_tiptap as unknown as RichDocument
      const paper = paperOf({ title, language, body, parties })
      const { writePdf } = await import('#lib/papers/writePdf.ts')
      const pdf = await writePdf(paper)
      warnOfUnwritten(pdf)
      const size = pageSize(paper)
      // The page in points, against which storedPlace works out each field's position.
      const page = {
        width: size.width * pointsPerMillimetre,
        height: size.height * pointsPerMillimetre,
      }
      const signers = parties.map(({ key, name, email = '' }, i): NewSigner => {
        // A signing place names its party by index, so this list must keep the order it had in
        // paperOf. Places for a name get no field to fill in.
        const places = pdf.signing.filter(({ party, field }) => party === i && field !== 'name')
        return {
          name: name || key,
          email,
          role: 'signer',
          order_position: i,
          fields: places.map(({ field, page: page_number, ...place }) => ({
            field_type: field === 'date' ? 'date_signed' : 'signature',
            page_number,
            ...storedPlace(page, place),
            label: field === 'date' ? 'Date' : 'Signature',
            required: true,
          })),
        }
      })
      const file = new File([pdf.bytes as BlobPart], documentFileName(title, 'pdf'), {
        type: 'application/pdf',
      })
      // The file is stored while this object is built, so it is there before the agreement that
      // refers to it.
      const agreement = {
        workspace_id,
        title,
        ...(await storeAgreementFile(workspace_id, file)),
        page_count: pdf.pages,
        is_personal,
      }
      // Ties the agreement to the document it was made from.
      const origin = { source: 'patternly', document_id: id }
      return (await createAgreement(agreement, signers, origin)).id
    },
    changes: [],
    failure: 'It wasn’t handed over to be signed',
  })
