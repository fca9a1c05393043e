import * as crypto from 'node:crypto'
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { readBoolean, readObject } from '#lib/read.ts'
import type { Engine } from '../engine/engine.ts'
import { AuthError } from './authError.ts'

const shortest = 6
// 19 MB, read twice: a few hundredths of a second for each guess, and what guidance for this method asks for.
const cost = { m: 19_456, t: 2, p: 1 }

/**
 * Every request has its token checked by the pool's four threads, so guesses get two of them at most,
 * however many come at once.
 */
const lines: Promise<unknown>[] = [Promise.resolve(), Promise.resolve()]
let calls = 0
function inTurn<T>(work: () => Promise<T>): Promise<T> {
  calls += 1
  const place = calls % lines.length
  const result = lines[place]!.then(work)
  lines[place] = result.catch(() => {})
  return result
}

/** Refuses a password that breaks the rules of the console, as far as somebody has set them. */
export async function requireGoodPassword(password: string, engine: Engine): Promise<void> {
  const { rows } = await engine.asOwner((db) =>
    db.query<{ value: unknown }>(
      `select value from public.app_settings where key = 'security_settings'`,
    ),
  )
  const rules = readObject(rows[0]?.value)
  const least = Math.max(shortest, Math.min(Number(rules.minPasswordLength) || 0, 100))
  const needs = [
    password.length < least && ['length', `at least ${least} characters`],
    readBoolean(rules.requireUppercase, false) &&
      !/\p{Lu}/u.test(password) && ['characters', 'a capital letter'],
    readBoolean(rules.requireNumbers, false) && !/\d/.test(password) && ['characters', 'a digit'],
    readBoolean(rules.requireSpecialChars, false) &&
      !/[^\p{L}\d\s]/u.test(password) && ['characters', 'a special character'],
  ].filter((need) => need !== false)
  if (needs.length === 0) return
  const all = new Intl.ListFormat('en').format(needs.map(([, text]) => text!))
  throw new AuthError(422, 'weak_password', `The password needs ${all}.`, {
    weak_password: { reasons: [...new Set(needs.map(([reason]) => reason!))] },
  })
}

/** In the form that a hosted project reads too, so that people keep their passwords when they move there. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const hash = await inTurn(() => argon2id(password, salt, cost))
  const { m, t, p } = cost
  return `$argon2id$v=19$m=${m},t=${t},p=${p}$${plainBase64(salt)}$${plainBase64(hash)}`
}

/** Takes as long without an account as with one, so that the answer's time tells nothing. */
export async function passwordMatches(password: string, stored: string | null): Promise<boolean> {
  const known = stored ?? (await nobody)
  const [expected, actual] = isOutdated(known)
    ? await olderHash(password, known)
    : await currentHash(password, known)
  return timingSafeEqual(actual, expected) && stored !== null
}
const nobody = hashPassword(randomBytes(16).toString('hex'))

/** Made before passwords were kept in the form above: the next sign-in renews it. */
export const isOutdated = (stored: string): boolean => stored.startsWith('scrypt$')

/** The hash of a password that takes the place of another, which must differ. */
export async function hashNewPassword(
  password: string,
  old: string | null,
  engine: Engine,
): Promise<string> {
  await requireGoodPassword(password, engine)
  const [hash, isSame] = await Promise.all([hashPassword(password), passwordMatches(password, old)])
  if (isSame) {
    throw new AuthError(422, 'same_password', 'The new password is the same as the old one.')
  }
  return hash
}

async function currentHash(password: string, stored: string): Promise<[Buffer, Buffer]> {
  const [, m, t, p, salt = '', hash = ''] =
    /^\$argon2id\$v=19\$m=(\d+),t=(\d+),p=(\d+)\$([^$]+)\$([^$]+)$/.exec(stored) ?? []
  const asked = { m: Number(m), t: Number(t), p: Number(p) }
  const actual = await inTurn(() => argon2id(password, Buffer.from(salt, 'base64'), asked))
  return [Buffer.from(hash, 'base64'), actual]
}

async function olderHash(password: string, stored: string): Promise<[Buffer, Buffer]> {
  const [, N, r, p, salt = '', hash = ''] = stored.split('$')
  const options = { N: Number(N), r: Number(r), p: Number(p), maxmem: 256 * Number(N) * Number(r) }
  const actual = await inTurn(
    () =>
      new Promise<Buffer>((resolve, reject) =>
        scrypt(
          password.normalize('NFKC'),
          Buffer.from(salt, 'base64'),
          32,
          options,
          (error, key) => (error ? reject(error) : resolve(key)),
        ),
      ),
  )
  return [Buffer.from(hash, 'base64'), actual]
}

/**
 * On a thread of the pool, not on the one that answers requests. The desktop window's own Node can't do it, so
 * there a module of WebAssembly does, for the one person who signs in.
 */
async function argon2id(password: string, salt: Buffer, { m, t, p }: typeof cost): Promise<Buffer> {
  const normal = password.normalize('NFC')
  if (process.versions.electron || !crypto.argon2) {
    const { argon2id: inWasm } = await import('hash-wasm')
    const options = { memorySize: m, iterations: t, parallelism: p, hashLength: 32 } as const
    return Buffer.from(await inWasm({ password: normal, salt, ...options, outputType: 'binary' }))
  }
  const options = { memory: m, passes: t, parallelism: p, tagLength: 32 }
  return new Promise((resolve, reject) =>
    crypto.argon2(
      'argon2id',
      { message: Buffer.from(normal), nonce: salt, ...options },
      (error, key) => (error ? reject(error) : resolve(key)),
    ),
  )
}

const plainBase64 = (bytes: Buffer) => bytes.toString('base64').replace(/=+$/, '')
