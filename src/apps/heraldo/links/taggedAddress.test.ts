/*
 * Pins the order of the tags, their encoding and their place in the address.
 */
import { expect, it } from 'vitest'
import { taggedAddress } from './taggedAddress.ts'

const tags = { utm_source: 'email', utm_medium: 'newsletter', utm_campaign: 'spring_sale_2026' }

it('adds the tags in their order, also to an address that asks for something already', () => {
  expect(taggedAddress('https://x.example/sale', { ...tags, utm_content: 'hero_cta' })).toBe(
    'https://x.example/sale?utm_source=email&utm_medium=newsletter&utm_campaign=spring_sale_2026&utm_content=hero_cta',
  )
  // The address has a "?" already, so "&" joins the tags, and "#top" moves behind them.
  expect(taggedAddress('https://x.example/?a=1#top', { ...tags, utm_term: 'a & b' })).toBe(
    'https://x.example/?a=1&utm_source=email&utm_medium=newsletter&utm_campaign=spring_sale_2026&utm_term=a%20%26%20b#top',
  )
})
