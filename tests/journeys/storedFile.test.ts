/*
 * Takes one file through the store: a member asks for an upload address, the member's page puts
 * the text there, and a signed address reads it back under a chosen name. An account outside the
 * workspace then asks for the same file and is refused, as is an unsigned request. The refusals
 * come last because they mean something only once the file is known to be there.
 */
import { expect, it } from 'vitest'
import { clientOf, openBrowser } from '../ground/journey.ts'

const { signUp, openSample } = openBrowser()

it('keeps a file for the members of its workspace alone', async () => {
  const owner = await signUp('Fay Filer')
  await openSample(owner, 'Lumen Tide')
  const client = await clientOf(owner)
  const { data: company } = await client
    .from('sharewick_companies')
    .select('id, workspace_id')
    .single()
  const place = {
    workspaceId: company!.workspace_id,
    app: 'sharewick',
    key: `${company!.id}/deed.txt`,
  }
  // Spreads body after place, so a call can replace the key while workspace and app stay the
  // owner's. A refusal becomes a plain object with its status, ready for toEqual.
  const presign = async (who: typeof client, body: object) => {
    const { data, error } = await who.functions.invoke('s3-presign', {
      body: { ...place, ...body },
    })
    return error ? { status: error.context.status as number } : data
  }

  const upload = await presign(client, { action: 'upload', contentType: 'text/plain' })
  // From the page, as the storage client sends it: the store must allow that.
  const inPage = (url: string, text?: string) =>
    owner.page.evaluate(
      async ([address, body]) => {
        const put = { method: 'PUT', body, headers: { 'content-type': 'text/plain' } }
        // Without text the options stay empty, so the same helper sends a GET and reads.
        const response = await fetch(address!, body === undefined ? {} : put)
        return [response.status, await response.text()]
      },
      [url, text] as const,
    )
  expect((await inPage(upload.uploadUrl, 'the deed'))[0]).toBe(200)
  const fileName = "Ann's deed, signed (1).txt"
  const { signedUrl } = await presign(client, { action: 'get', expiresIn: 60, fileName })
  expect(await inPage(signedUrl)).toEqual([200, 'the deed'])
  // Whoever saves it finds it under its own name.
  const named = (await fetch(signedUrl)).headers.get('content-disposition')
  // The apostrophe and the parentheses must be encoded too, which encodeURIComponent alone would
  // leave as they are.
  expect(named).toBe("inline; filename*=UTF-8''Ann%27s%20deed%2C%20signed%20%281%29.txt")

  const stranger = await clientOf(await signUp('Sam Stranger'))
  expect(await presign(stranger, { action: 'get', expiresIn: 60 })).toEqual({ status: 403 })
  expect(await presign(stranger, { action: 'download', key: upload.key })).toEqual({ status: 403 })
  expect((await fetch(upload.publicUrl)).status).toBe(403)
})
