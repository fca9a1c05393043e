/*
 * Checks how checkDomain sorts record and blocklist answers into its states, with an in-memory
 * lookup in place of a name server.
 */
import { expect, it } from 'vitest'
import { checkDomain } from './checkDomain.ts'

const failure = (code: string) => Promise.reject(Object.assign(new Error(code), { code }))

it('takes no answer for unknown, and so a refusal', async () => {
  const texts: Record<string, string[][]> = {
    'good.example': [['other=1'], ['v=spf1 include:', '_spf.example -all']],
    '_dmarc.good.example': [['v=DMARC1; p=reject']],
  }
  const lookup = {
    texts: (name: string) => (name in texts ? Promise.resolve(texts[name]!) : failure('ENOTFOUND')),
    addresses: (name: string) =>
      name.endsWith('spamhaus.org')
        ? Promise.resolve(['127.255.255.254'])
        : name.endsWith('surbl.org')
          ? Promise.resolve(['127.0.0.64'])
          : failure('ENOTFOUND'),
  }
  expect(await checkDomain('good.example', lookup)).toEqual({
    spf_status: 'pass',
    dmarc_status: 'pass',
    listed: ['multi.surbl.org'],
    free: ['multi.uribl.com'],
  })
  expect(await checkDomain('bare.example', lookup)).toMatchObject({ spf_status: 'fail' })
  // Nothing stands at _dmarc.news.good.example, so the search moves up to _dmarc.good.example. SPF
  // is asked for at the exact name only.
  expect(await checkDomain('news.good.example', lookup)).toMatchObject({
    spf_status: 'fail',
    dmarc_status: 'pass',
  })
  const silent = { texts: () => failure('ETIMEOUT'), addresses: () => failure('ETIMEOUT') }
  expect(await checkDomain('good.example', silent)).toEqual({
    spf_status: 'unknown',
    dmarc_status: 'unknown',
    listed: [],
    free: [],
  })
})
