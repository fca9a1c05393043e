import { callFunction } from '#core/data/functions.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { publicFileAddress } from './publicFileAddress.ts'

/** The picture at an address, by way of the backend where its server lets no page read it. */
export async function readPicture(
  address: string,
  workspaceId: string,
  signal = AbortSignal.timeout(8000),
): Promise<Blob> {
  const url = new URL(publicFileAddress(address), location.href)
  const isOurs = [location.origin, new URL(pageSettings().url, location.href).origin].includes(
    url.origin,
  )
  if (isOurs || url.protocol === 'data:' || url.protocol === 'blob:') {
    const response = await fetch(url, { signal })
    const content = await response.blob()
    if (!response.ok || content.size === 0) throw new Error('There is no picture at this address.')
    return content
  }
  const { type, data } = await callFunction(
    'emblaro-fetch-logo',
    { url: url.href, workspace_id: workspaceId },
    signal,
  )
  return (await fetch(`data:${type};base64,${data}`)).blob()
}
