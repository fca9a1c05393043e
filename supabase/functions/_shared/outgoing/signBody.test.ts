import { expect, it } from 'vitest'
import { sampleMessage } from '#lib/sampleMessage.ts'
import { signBody } from './signBody.ts'

it('signs messages as the sample shows that receivers go by', () => {
  const { secret, time, body, signature } = sampleMessage
  expect(signBody(secret, body, new Date(time * 1000))).toBe(signature)
})
