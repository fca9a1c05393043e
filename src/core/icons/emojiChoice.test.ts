// @vitest-environment jsdom
import { expect, it } from 'vitest'
import {
  rankKeywordMatches,
  recentEmojis,
  rememberEmoji,
  SKIN_TONE_EMOJIS,
  withSkinTone,
} from './emojiChoice.ts'

it('gives a tone to those who take one, as a single sign', () => {
  expect(SKIN_TONE_EMOJIS.size).toBe(78)
  expect(withSkinTone('👍', 'medium')).toBe('👍\u{1F3FD}')
  // The input ends in U+FE0F, which has to go before the tone is added.
  expect(withSkinTone('✌️', 'dark')).toBe('\u270C\u{1F3FF}')
  expect(withSkinTone('✌️', 'default')).toBe('✌️')
  // A heart takes no tone, so it comes back as it was.
  expect(withSkinTone('❤', 'medium')).toBe('❤')
})

it('ranks words that begin so before words that hold it', () => {
  const keywords = new Map([
    ['a', ['birthday cake']],
    ['b', ['Cake']],
    ['c', ['pan', 'cake']],
    ['d', ['tea']],
  ])
  // Spaces and case don't count. "b" and "c" have a word that begins with "cake", "a" only holds
  // it, the second "b" is dropped, and "e" has no keywords at all.
  expect(rankKeywordMatches(' CAKE ', ['a', 'b', 'c', 'b', 'd', 'e'], keywords)).toEqual([
    'b',
    'c',
    'a',
  ])
  expect(rankKeywordMatches(' ', ['a'], keywords)).toEqual([])
})

it('remembers fourteen, the last one first', () => {
  const fifteen = Array.from('🍎🍐🍊🍋🍌🍉🍇🍓🫐🍈🍒🍑🥭🍍🥥')
  for (const emoji of fifteen) rememberEmoji(emoji)
  expect(recentEmojis.get()).toEqual(fifteen.slice(1).reverse())
  // Already in the list, so it moves to the front and the length stays.
  rememberEmoji('🍑')
  expect(recentEmojis.get()).toHaveLength(14)
  expect(recentEmojis.get()[0]).toBe('🍑')
})
