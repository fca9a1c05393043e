import { type AddressInfo, createServer } from 'node:net'

/** A mail server that takes every letter, and has them as they came. */
export async function openMailServer() {
  const letters: { to: string; text: string }[] = []
  /** What it says to whoever writes to an address; "hang up" takes the letter and says nothing. */
  const replies = new Map<string, string>()
  let isAway = false
  const server = createServer((socket) => {
    const say = (line: string) => socket.write(`${line}\r\n`)
    let received = ''
    let to = ''
    let isLetter = false
    say('220 here')
    socket.on('error', () => {})
    socket.on('data', (part) => {
      received += part.toString('latin1')
      for (;;) {
        const end = received.indexOf(isLetter ? '\r\n.\r\n' : '\r\n')
        if (end < 0) return
        const text = received.slice(0, end)
        received = received.slice(end + (isLetter ? 5 : 2))
        if (isLetter) {
          // A line that begins with a dot comes with another one before it.
          letters.push({ to, text: text.replace(/^\.\./gm, '.') })
          isLetter = false
          if (replies.get(to) === 'hang up') return void socket.destroy()
          say('250 taken')
        } else if (isAway) {
          say('451 come back later')
        } else if (/^DATA/i.test(text)) {
          isLetter = true
          say('354 go on')
        } else if (/^QUIT/i.test(text)) {
          say('221 bye')
          socket.end()
        } else {
          const next = /^RCPT TO:<(.*?)>/i.exec(text)?.[1]
          to = next ?? to
          const reply = next && replies.get(next)
          say(reply && reply !== 'hang up' ? reply : '250 fine')
        }
      }
    })
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  return {
    letters,
    replies,
    settings: { SMTP_HOST: '127.0.0.1', SMTP_PORT: String((server.address() as AddressInfo).port) },
    /** What an address got, as it was sent. */
    lettersTo: (address: string) =>
      letters.filter(({ to }) => to === address).map(({ text }) => text),
    /** Whether it refuses whoever comes. */
    setAway: (away: boolean) => {
      isAway = away
    },
    close: () => new Promise((done) => server.close(done)),
  }
}

/** The file that came with a letter. */
export function attachmentOf(letter: string) {
  const [, boundary = ''] = /boundary="([^"]+)"/.exec(letter)!
  const part = letter.split(`--${boundary}`).find((each) => /attachment/.test(each))!
  const [, filename = ''] = /filename="?([^"\r\n]+)/.exec(part)!
  return { filename, bytes: Buffer.from(part.split('\r\n\r\n')[1]!, 'base64') }
}
