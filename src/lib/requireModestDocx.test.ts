import { zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { requireModestDocx } from './requireModestDocx.ts'

const docx = (
  size: number,
  unit = '<w:t>a long text in a short element',
  name = 'document.xml',
) => {
  const text = new TextEncoder().encode(unit.repeat(size / unit.length + 1).slice(0, size))
  return zipSync({
    'word/media/a.png': [new Uint8Array(3000), { level: 0 }],
    [`word/${name}`]: text,
  })
}

it('refuses a small file that unpacks to a huge text, whatever size it states', () => {
  expect(() => requireModestDocx(docx(5_000_000))).not.toThrow()
  const bomb = docx(60_000_000)
  // Short, and under a name that no text has.
  expect(() => requireModestDocx(docx(6_000_000, '<w:p/>'))).toThrow('too large')
  expect(() => requireModestDocx(docx(60_000_000, '<w:t>text ', 'media/b.png'))).toThrow(
    'too large',
  )
  expect(() => requireModestDocx(bomb)).toThrow('too large')
  // Each of them has the reader look through all the others.
  expect(() => requireModestDocx(docx(80_000, '<w:p ', 'styles.xml'))).toThrow('damaged')
  // The stated size stands before the name in each of the two headers.
  const modest = new DataView(bomb.buffer, bomb.byteOffset)
  for (let at = 0; at < bomb.length - 4; at++) {
    if (modest.getUint32(at, true) === 60_000_000) modest.setUint32(at, 10, true)
  }
  expect(() => requireModestDocx(bomb)).toThrow('too large')
  expect(() => requireModestDocx(new TextEncoder().encode('no archive'))).not.toThrow()
})
