import { createHash, createHmac } from 'node:crypto'

const digest = (text: string) => createHash('sha256').update(text).digest('hex')
const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest()

interface Signing {
  keyId: string
  secret: string
  region: string
}

/** The headers of a signed POST to Amazon Bedrock (AWS Signature Version 4). */
export function signedHeaders(
  address: string,
  body: string,
  { keyId, secret, region }: Signing,
  now = new Date(),
): Record<string, string> {
  const { host, pathname } = new URL(address)
  const time = now.toISOString().replace(/[-:]|\.\d+/g, '')
  const scope = `${time.slice(0, 8)}/${region}/bedrock/aws4_request`
  const headers = { 'content-type': 'application/json', host, 'x-amz-date': time }
  const names = Object.keys(headers).join(';')
  const lines = Object.entries(headers).map(([name, value]) => `${name}:${value}\n`)
  const request = ['POST', pathname, '', lines.join(''), names, digest(body)].join('\n')
  const text = ['AWS4-HMAC-SHA256', time, scope, digest(request)].join('\n')
  const key = scope.split('/').reduce<string | Buffer>(hmac, `AWS4${secret}`)
  const signature = createHmac('sha256', key).update(text).digest('hex')
  return {
    'x-amz-date': time,
    authorization: `AWS4-HMAC-SHA256 Credential=${keyId}/${scope}, SignedHeaders=${names}, Signature=${signature}`,
  }
}
