/*
 * Builds a mail signed with an RSA key made on the spot, answers DNS questions from a table in
 * memory, and compares the verdicts that readTrust gives. The letter goes through three times:
 * signed from the listed address, unsigned from another one, and signed while each lookup times
 * out.
 */
import { generateKeyPairSync } from 'node:crypto'
import { dkimSign } from 'mailauth/lib/dkim/sign.js'
import { expect, it } from 'vitest'
import { readTrust } from './readTrust.ts'

const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
const signer = {
  signingDomain: 'news.example',
  selector: 'mail',
  privateKey: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
}
const key = publicKey.export({ type: 'spki', format: 'der' }).toString('base64')
const records: Record<string, string[][]> = {
  'news.example TXT': [['v=spf1 ip4:192.0.2.7 -all']],
  'mail._domainkey.news.example TXT': [[`v=DKIM1; k=rsa; p=${key}`]],
  '_dmarc.news.example TXT': [['v=DMARC1; p=reject']],
}
/**
 * Rejects with ENOTFOUND, as Node's own resolver does for a name that doesn't exist.
 */
const resolve = async (name: string, type: string) => {
  const found = records[`${name} ${type}`]
  if (!found) throw Object.assign(new Error('none'), { code: 'ENOTFOUND' })
  return found
}
const letter = [
  'From: News <hello@news.example>',
  'To: returns@here.example',
  'Subject: Checking news.example',
  'Date: Mon, 01 Mar 2027 10:00:00 +0000',
  'Message-ID: <1@news.example>',
  '',
  'Hello',
  '',
].join('\r\n')
const arrived = (address: string, text: string) =>
  Buffer.from(
    `Return-Path: <hello@news.example>\r\nReceived: from mx.news.example (mx.news.example [${address}])\r\n\tby here.example with ESMTP id 1; Mon, 01 Mar 2027 10:00:01 +0000\r\n${text}`,
  )

it('reads from a mail whether its domain can be trusted', async () => {
  const { signatures } = await dkimSign(letter, { ...signer, signatureData: [signer] })
  expect(await readTrust(arrived('192.0.2.7', signatures + letter), resolve)).toEqual({
    spf: 'pass',
    dkim: 'pass',
    dmarc: 'pass',
  })
  expect(await readTrust(arrived('192.0.2.99', letter), resolve)).toEqual({
    spf: 'fail',
    dkim: 'fail',
    dmarc: 'fail',
  })
  // A timeout says nothing about the domain, so SPF and DKIM must become unknown, not fail.
  const silent = () => Promise.reject(Object.assign(new Error('slow'), { code: 'ETIMEOUT' }))
  expect(await readTrust(arrived('192.0.2.7', signatures + letter), silent)).toMatchObject({
    spf: 'unknown',
    dkim: 'unknown',
  })
})
