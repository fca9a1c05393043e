import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { BackendError } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { captureElementToPng } from '#core/files/elementImage.ts'
import { saveFile } from '#core/files/saveFile.ts'
import {
  CERTIFICATE_HEIGHT,
  CERTIFICATE_WIDTH,
  type CertificateData,
  certificateFileBase,
} from './certificateData.ts'
import { LearnCertificate } from './LearnCertificate.tsx'

const nextFrame = () => new Promise((done) => requestAnimationFrame(done))

/** Draws the certificate where nobody sees it, and takes its picture. */
export async function renderCertificateCanvas(data: CertificateData): Promise<HTMLCanvasElement> {
  const room = document.createElement('div')
  Object.assign(room.style, {
    position: 'fixed',
    top: '-99999px',
    left: '0',
    width: `${CERTIFICATE_WIDTH}px`,
    height: `${CERTIFICATE_HEIGHT}px`,
  })
  document.body.append(room)
  const root = createRoot(room)
  try {
    flushSync(() => root.render(<LearnCertificate {...data} />))
    await nextFrame()
    await nextFrame()
    const drawing = room.querySelector<HTMLElement>('[data-certificate-root]')
    if (!drawing) throw new Error('Certificate failed to render')
    return await captureElementToPng(drawing, {
      pixelRatio: 2,
      padding: 0,
      backgroundColor: '#0E1526',
    })
  } finally {
    root.unmount()
    room.remove()
  }
}

export async function downloadCertificatePng(data: CertificateData): Promise<void> {
  const canvas = await renderCertificateCanvas(data)
  const file = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'))
  if (!file) throw new Error('PNG encoding failed')
  saveFile(`${certificateFileBase(data.recipientName, data.courseSlug)}.png`, file)
}

/** One sheet of A4 on its side, filled by the picture. */
async function certificatePdfBlob(canvas: HTMLCanvasElement, title: string): Promise<Blob> {
  const { drawPdf } = await import('#lib/papers/drawPdf.ts')
  const { bytes } = await drawPdf({ title, size: 'a4', isLandscape: true }, (sheet) =>
    sheet.picture(canvas.toDataURL('image/jpeg', 0.95), 0, 0, 297, 210),
  )
  return new Blob([bytes as BlobPart], { type: 'application/pdf' })
}

async function certificatePdf(data: CertificateData) {
  const canvas = await renderCertificateCanvas(data)
  return {
    name: `${certificateFileBase(data.recipientName, data.courseSlug)}.pdf`,
    file: await certificatePdfBlob(canvas, data.courseTitle),
  }
}

export async function downloadCertificatePdf(data: CertificateData): Promise<void> {
  const { name, file } = await certificatePdf(data)
  saveFile(name, file)
}

const blobToBase64 = (blob: Blob): Promise<string> =>
  new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result).replace(/^[^,]*,/, ''))
    reader.onerror = () => fail(reader.error)
    reader.readAsDataURL(blob)
  })

/** Mails the certificate to the learner's own account; the backend refuses any other address. */
export async function emailCertificate(data: CertificateData, email: string): Promise<void> {
  const { config, serial, recipientName, courseTitle, completedAtISO } = data
  const { name, file } = await certificatePdf(data)
  const content = await blobToBase64(file)
  const answer = await callFunction('send-transactional-email', {
    templateName: 'learn-certificate',
    recipientEmail: email,
    idempotencyKey: `learn-cert-${serial}-${email.toLowerCase()}`,
    templateData: {
      recipientName,
      courseTitle,
      orgName: config.orgName,
      serial: config.showSerial ? serial : '',
      completedOn: completedAtISO.slice(0, 10),
    },
    attachments: [{ filename: name, content }],
  }).catch((error: unknown) => {
    throw new Error(mailFailure(error))
  })
  if (answer.success !== false) return
  throw new Error(
    answer.reason === 'email_suppressed'
      ? 'This address has unsubscribed from Orvane emails.'
      : answer.error || 'Email delivery failed',
  )
}

function mailFailure(error: unknown): string {
  const message = error instanceof BackendError ? error.message : ''
  return /not found|404|non-2xx/i.test(message)
    ? "Certificate email isn't available yet — use Download instead."
    : message || 'Email delivery failed'
}
