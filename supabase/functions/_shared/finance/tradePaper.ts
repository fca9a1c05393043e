import { readText } from '#lib/read.ts'
import {
  buildTradePaper,
  type PaperSource,
  readPaperSource,
  type TradePaperKind,
} from '#lib/trade/papers/buildTradePaper.ts'
import { drawTradePaper } from '#lib/trade/papers/drawTradePaper.ts'
import { paperFileName } from '#lib/trade/papers/TradePaper.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { openableUrl } from '../files/openableUrl.ts'
import type { FunctionHost } from '../host.ts'

export async function paperSourceOf(host: FunctionHost, kind: string, id: string) {
  const data = dataOf(await asService(host).rpc('ledgra_paper', { p_kind: kind, p_id: id }))
  return data ? readPaperSource(data) : undefined
}

/** The company's logo where it is stored with us, and a picture that a paper takes. */
export async function paperLogo(
  host: FunctionHost,
  { company }: Pick<PaperSource, 'company'>,
): Promise<Uint8Array | undefined> {
  const stored = readText(company.logo_url, '')
  if (!stored.includes('/storage/v1/')) return undefined
  try {
    const url = openableUrl(host, readText(company.workspace_id, ''), stored)
    const response = url ? await host.fetch(url, { signal: AbortSignal.timeout(4000) }) : undefined
    if (!response?.ok) return undefined
    const bytes = new Uint8Array(await response.arrayBuffer())
    const isPicture = bytes[0] === 0x89 || (bytes[0] === 0xff && bytes[1] === 0xd8)
    return isPicture && bytes.length <= 1_500_000 ? bytes : undefined
  } catch {
    return undefined
  }
}

/** A document's PDF, written by the backend itself. */
export async function paperFile(host: FunctionHost, kind: TradePaperKind, source: PaperSource) {
  const paper = buildTradePaper(kind, source, await paperLogo(host, source))
  const { bytes } = await drawTradePaper(paper)
  return { filename: paperFileName(paper), content: Buffer.from(bytes).toString('base64') }
}
