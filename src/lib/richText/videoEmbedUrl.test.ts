import { expect, it } from 'vitest'
import { videoEmbedUrl } from './videoEmbedUrl.ts'

const youTube = 'https://www.youtube.com/embed/abcDEF_-123'

it.each([
  ['https://www.youtube.com/watch?v=abcDEF_-123&t=4', youTube],
  ['HTTPS://M.YouTube.com/shorts/abcDEF_-123', youTube],
  ['youtu.be/abcDEF_-123', youTube],
  ['https://youtube.com/watch?v=abcDEF_-12', undefined],
  ['https://vimeo.com/channels/staff/98765', 'https://player.vimeo.com/video/98765'],
  ['https://player.vimeo.com/video/98765', 'https://player.vimeo.com/video/98765'],
  ['https://www.loom.com/share/1a-2b', 'https://www.loom.com/embed/1a-2b'],
  ['ftp://youtu.be/abcDEF_-123', undefined],
  ['https://youtube.com.example.org/watch?v=abcDEF_-123', undefined],
  ['', undefined],
])('plays %j from %j', (link, player) => {
  expect(videoEmbedUrl(link)).toBe(player)
})
