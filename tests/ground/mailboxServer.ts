import { type AddressInfo, createServer } from 'node:net'

/** A mailbox that programs read over IMAP, as much of it as they ask for. */
export async function openMailboxServer() {
  const messages: { uid: number; source: string }[] = []
  let validity = 1
  const server = createServer((socket) => {
    const say = (text: string) => socket.write(`${text}\r\n`)
    let received = ''
    say('* OK here')
    socket.on('error', () => {})
    socket.on('data', (part) => {
      received += part
      for (let end = received.indexOf('\r\n'); end >= 0; end = received.indexOf('\r\n')) {
        const [tag = '', ...words] = received.slice(0, end).split(' ')
        received = received.slice(end + 2)
        const command = words.join(' ').toUpperCase()
        if (command.startsWith('CAPABILITY')) say('* CAPABILITY IMAP4rev1')
        if (command.startsWith('LIST')) say('* LIST () "/" INBOX')
        if (/^(SELECT|EXAMINE)/.test(command)) {
          say('* FLAGS ()')
          say(`* ${messages.length} EXISTS`)
          say(`* OK [UIDVALIDITY ${validity}] here`)
          say(`* OK [UIDNEXT ${(messages.at(-1)?.uid ?? 0) + 1}] next`)
        }
        if (command.startsWith('UID SEARCH')) {
          const from = Number(/UID (\d+):\*/.exec(command)?.[1] ?? 0)
          const last = messages.at(-1)?.uid
          say(
            `* SEARCH ${messages.flatMap(({ uid }) => (uid >= from || uid === last ? uid : [])).join(' ')}`,
          )
        }
        if (command.startsWith('UID FETCH')) {
          const wanted = Number(words[2])
          const place = messages.findIndex(({ uid }) => uid === wanted)
          const source = messages[place]?.source ?? ''
          const size = Buffer.byteLength(source)
          say(
            `* ${place + 1} FETCH (UID ${wanted} RFC822.SIZE ${size} BODY[]<0> {${size}}\r\n${source})`,
          )
        }
        say(`${tag} OK done`)
        if (command.startsWith('LOGOUT')) socket.end()
      }
    })
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  return {
    settings: {
      MAILBOX_HOST: '127.0.0.1',
      MAILBOX_PORT: String((server.address() as AddressInfo).port),
      MAILBOX_USER: 'returns@here.example',
      MAILBOX_PASSWORD: 'secret',
    },
    receive: (source: string) =>
      messages.push({
        uid: (messages.at(-1)?.uid ?? 0) + 1,
        source: source.replace(/\r?\n/g, '\r\n'),
      }),
    /** As after a move to another server: the numbers say nothing any more. */
    startAnew: () => {
      validity += 1
    },
    close: () => new Promise((done) => server.close(done)),
  }
}
