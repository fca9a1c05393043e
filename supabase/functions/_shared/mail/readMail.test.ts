/*
 * Puts whole mails, written out as strings, through readMail and compares the fields that a case
 * names: who is to be answered, which words are left, whether a machine wrote it and which files
 * came along. Each case holds a title, the mail and the expected part.
 */
import { expect, it } from 'vitest'
import { readMail } from './readMail.ts'

const read = async (mail: string) => {
  // Cases are written with bare \n, and mail lines end in \r\n.
  const source = new TextEncoder().encode(mail.replaceAll('\n', '\r\n'))
  // The second argument is the mailbox's own address, which is passed over when the writer is
  // looked for: "of our own" has no email left.
  const { files, ...said } = await readMail({ source, isCut: false }, 'help@here.example')
  return { ...said, files: files.map(({ name }) => name) }
}

it.each([
  [
    'of a form on a website',
    'From: Our website <web@here.example>\nReply-To: kim@x.example\n\nHello?',
    { email: 'kim@x.example', name: 'kim@x.example', is_automatic: false },
  ],
  [
    'through a group',
    `From: "'Zoe' via Help" <help@here.example>\nReply-To: Zoe <zoe@x.example>\nPrecedence: list\n\nDark.`,
    { email: 'zoe@x.example', name: 'Zoe', is_automatic: false },
  ],
  [
    'through a group that wants the answers itself',
    `From: "'Zoe' via Help" <help@here.example>\nReply-To: help@here.example\nX-Original-From: Zoe <zoe@x.example>\n\nDark.`,
    { email: 'zoe@x.example', name: 'Zoe' },
  ],
  ['of our own', 'From: Help <help@here.example>\n\nTest', { email: undefined, name: 'Help' }],
  ['of a machine', 'Return-Path: <>\nFrom: z@x.example\n\nI am away.', { is_automatic: true }],
  [
    'that somebody passes on',
    'From: z@x.example\nSubject: Fwd: Lamp\n\nPlease see:\n\nFrom: a@x.example\nSent: Monday\n\nDark.',
    { text: 'Please see:\n\nFrom: a@x.example\nSent: Monday\n\nDark.', earlier: '' },
  ],
  [
    'with a file in its text and a picture in its signature',
    'From: z@x.example\nContent-Type: multipart/mixed; boundary=b\n\n--b\n\nThe bill:\n--b\nContent-Type: application/pdf\nContent-Disposition: inline; filename=bill.pdf\n\nx\n--b\nContent-Type: image/png\nContent-Disposition: inline; filename=logo.png\n\nx\n--b--',
    { text: 'The bill:', files: ['bill.pdf', 'logo.png'] },
  ],
  [
    'with a large picture in its page',
    `From: z@x.example\nContent-Type: text/html\n\n<p>Look:<img src="data:image/png;base64,${'iVBO'.repeat(200_000)}"></p><p>Broken</p>`,
    { text: 'Look:\nBroken' },
  ],
])('reads a mail %s', async (_, mail, expected) => {
  // Fields that a case doesn't name aren't compared, but lists must match in full.
  expect(await read(mail)).toMatchObject(expected)
})
