// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest'
import { savePdf } from './saveFile.ts'

afterEach(() => vi.restoreAllMocks())

it('hands over what a kept PDF holds, and never follows the address that it is kept as', async () => {
  const followed: string[] = []
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    followed.push(this.href)
  })
  const kept: Blob[] = []
  URL.createObjectURL = (blob) => `blob:${kept.push(blob as Blob)}`
  URL.revokeObjectURL = () => {}
  savePdf('a.pdf', `data:application/pdf;base64,${btoa('%PDF')}`)
  expect(kept.map(({ size, type }) => [size, type])).toEqual([[4, 'application/pdf']])
  expect(() => savePdf('a.pdf', 'javascript:alert(1)')).toThrow()
  expect(followed).toEqual(['blob:1'])
})
