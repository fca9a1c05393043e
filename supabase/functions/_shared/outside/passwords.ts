import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

const derive = promisify<string, Buffer, number, Buffer>(scrypt)
const length = 32

/** What is kept of a link's password: whoever reads it can't tell the password. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${(await derive(password, salt, length)).toString('hex')}`
}

export async function isPassword(password: string, kept: string): Promise<boolean> {
  const [salt = '', hash = ''] = kept.split(':')
  const known = Buffer.from(hash, 'hex')
  const given = await derive(password, Buffer.from(salt, 'hex'), length)
  return known.length === length && timingSafeEqual(given, known)
}
