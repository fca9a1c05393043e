import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import {
  agreementBucket,
  grantRequest,
  writeGrantAgreement,
} from '../_shared/papers/agreement/grantAgreement.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

/** How long the address of the file can be opened. */
const seconds = 3600

export const body = grantRequest

/** Writes a grant's agreement as it stands now and answers where it can be read. */
export default async function grantPdf(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { grantId } = await readBody(request, body)
  const { workspaceId, pdf } = await writeGrantAgreement(person, grantId)
  // People who only read may have it written too, so it is stored in the backend's own name.
  const bucket = asService(host).storage.from(agreementBucket)
  const path = `${workspaceId}/grants/${grantId}.pdf`
  dataOf(
    await bucket.upload(path, pdf.bytes, {
      contentType: 'application/pdf',
      cacheControl: '0',
      upsert: true,
    }),
  )
  const data = dataOf(await bucket.createSignedUrl(path, seconds))
  return reply({ url: data.signedUrl })
}
