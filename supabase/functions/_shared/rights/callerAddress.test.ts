import { expect, it } from 'vitest'
import { callerNetwork } from './callerAddress.ts'

it.each([
  ['203.0.113.7', '203.0.113.7'],
  ['2001:DB8:1:2:3:4:5:6', '2001:db8:1:2'],
  ['2001:db8:1:2::9', '2001:db8:1:2'],
  ['2001:db8::9', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
])('counts %s as %s', (address, network) => {
  const headers = { 'x-forwarded-for': address }
  expect(callerNetwork(new Request('http://here.example', { headers }))).toBe(network)
})
