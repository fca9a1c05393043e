import type { Box } from './openBox.ts'

/** Several changes that come together are read once. */
const settling = 300

/** Listens to the inbox for a while, and has it read whenever something changes there. */
export async function waitForNews(
  { client }: Box,
  time: number,
  read: () => Promise<unknown>,
): Promise<void> {
  const end = Date.now() + time
  let wake = () => {}
  for (const event of ['exists', 'expunge', 'flags'] as const) client.on(event, () => wake())

  /**
   * What comes, leaves or is marked while the folders are read is told to nobody, so the inbox is compared with how it
   * was. Somebody who goes on and on in another program is followed at the next look.
   */
  async function readAll(): Promise<void> {
    for (let round = 0; round < 5; round++) {
      const asked = { uidNext: true, messages: true, highestModseq: true }
      const before = await client.status('INBOX', asked)
      await read()
      const now = await client.mailboxOpen('INBOX', { readOnly: true })
      if (!before) return
      const isSame = now.uidNext === before.uidNext && now.exists === before.messages
      // Some servers don't count marks.
      const { highestModseq } = before
      const isMarked = highestModseq !== undefined && now.highestModseq !== highestModseq
      if (isSame && !isMarked) return
    }
  }

  await readAll()
  while (Date.now() < end && client.usable) {
    const news = new Promise<'news'>((done) => {
      wake = () => done('news')
    })
    const pause = Promise.withResolvers<'over'>()
    const timer = setTimeout(() => pause.resolve('over'), Math.max(0, end - Date.now()))
    const idle = client.idle().catch(() => {})
    const woken = await Promise.race([news, pause.promise, idle])
    clearTimeout(timer)
    if (woken !== 'news') return
    await new Promise((done) => setTimeout(done, settling))
    await readAll()
  }
}
