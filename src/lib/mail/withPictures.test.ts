/*
 * Checks that embedded pictures can be swapped for numbered cid addresses and back without loss.
 * The SVG stays in the page and takes no number.
 */
import { expect, it } from 'vitest'
import { apartFromPictures, withPictures } from './withPictures.ts'

it('takes the pictures of a letter apart, and puts them back', () => {
  const html =
    '<p>Hi</p><img src="data:image/png;base64,AAAA"><img src="data:image/svg+xml;base64,BBBB"><img src="data:image/gif;base64,CC==">'
  const { html: page, pictures } = apartFromPictures(html)
  expect(page).toBe(
    '<p>Hi</p><img src="cid:picture-1"><img src="data:image/svg+xml;base64,BBBB"><img src="cid:picture-2">',
  )
  expect(withPictures(page, pictures)).toBe(html)
})
