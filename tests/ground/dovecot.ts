import { spawn } from 'node:child_process'
import { globSync } from 'node:fs'
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { type AddressInfo, connect, createServer } from 'node:net'
import { tmpdir, userInfo } from 'node:os'
import { join } from 'node:path'
import { ImapFlow } from 'imapflow'
import { installPackage } from './debianPackage.ts'

const program = '/usr/sbin/dovecot'
const isRoot = process.getuid?.() === 0

/** A real mailbox server with an empty mailbox for whoever signs in, and a second program that uses the same ones. */
export async function openDovecot() {
  installPackage('dovecot-imapd', program)
  const folder = await mkdtemp(join(tmpdir(), 'dovecot-'))
  await chmod(folder, 0o755)
  const mail = join(folder, 'mail')
  await mkdir(mail, { mode: 0o777 })
  await chmod(mail, 0o777)
  const port = await freePort()
  // Nobody's mail is opened as root, not even here.
  const [user, login] = isRoot ? ['nobody', 'dovenull'] : [userInfo().username, userInfo().username]
  const settings = `
protocols = imap
base_dir = ${folder}/run
log_path = ${folder}/log
ssl = no
disable_plaintext_auth = no
default_internal_user = ${isRoot ? 'dovecot' : user}
default_login_user = ${login}
first_valid_uid = 1
mail_location = maildir:${mail}/%u
mail_fsync = never
maildir_stat_dirs = no
passdb {
  driver = static
  args = password=secret
}
userdb {
  driver = static
  args = uid=${user} gid=${isRoot ? 'nogroup' : userInfo().gid} home=${mail}/%u
}
namespace inbox {
  inbox = yes
  separator = /
  mailbox Drafts {
    special_use = \\Drafts
    auto = subscribe
  }
  mailbox Sent {
    special_use = \\Sent
    auto = subscribe
  }
  mailbox Trash {
    special_use = \\Trash
    auto = subscribe
  }
}
service anvil {
  chroot =
}
service imap-login {
  chroot =
  inet_listener imap {
    address = 127.0.0.1
    port = ${port}
  }
  inet_listener imaps {
    port = 0
  }
}
`
  await writeFile(join(folder, 'dovecot.conf'), settings)
  const server = spawn(program, ['-F', '-c', join(folder, 'dovecot.conf')], { stdio: 'inherit' })
  await untilOpen(port)

  /** Another program in the same mailbox, as somebody's phone is. */
  async function phone(address: string): Promise<ImapFlow> {
    const client = new ImapFlow({
      host: '127.0.0.1',
      port,
      secure: false,
      doSTARTTLS: false,
      auth: { user: address, pass: 'secret' },
      logger: false,
    })
    client.on('error', () => {})
    await client.connect()
    return client
  }

  return {
    /** What somebody enters to connect their mailbox. */
    server: (username: string) => ({
      host: '127.0.0.1',
      port,
      secure: false,
      username,
      password: 'secret',
    }),
    phone,
    /** Damages the mail with these words: the server hangs up on whoever asks for it. */
    async damage(address: string, words: string) {
      const box = join(mail, address)
      for (const file of globSync(join(box, '{cur,new}', '*'))) {
        if ((await readFile(file, 'utf8')).includes(words)) await chmod(file, 0)
      }
      await rm(join(box, 'dovecot.index.cache'), { force: true })
    },
    async close() {
      const ended = new Promise((done) => server.once('exit', done))
      server.kill()
      await ended
      await rm(folder, { recursive: true, force: true })
    },
  }
}

async function freePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  await new Promise((done) => server.close(done))
  return port
}

async function untilOpen(port: number): Promise<void> {
  for (let tries = 0; tries < 100; tries++) {
    const isOpen = await new Promise<boolean>((done) => {
      const socket = connect(port, '127.0.0.1')
      socket.once('connect', () => {
        socket.destroy()
        done(true)
      })
      socket.once('error', () => done(false))
    })
    if (isOpen) return
    await new Promise((done) => setTimeout(done, 50))
  }
  throw new Error('Dovecot did not start.')
}
