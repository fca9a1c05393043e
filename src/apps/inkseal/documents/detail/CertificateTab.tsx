import { useQuery } from '@tanstack/react-query'
import {
  Building2,
  CalendarCheck,
  Fingerprint,
  Hash,
  Link2,
  Network,
  ShieldCheck,
  UserCheck,
} from 'lucide-react'
import { useEffect } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeExactMoment } from '#core/ui/notation.ts'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import type { TabProps } from './AgreementTabContent.tsx'
import { CertificateRow } from './CertificateRow.tsx'
import { computeAgreementFingerprint } from './fingerprint.ts'
import { SignedDocumentSection } from './SignedDocumentSection.tsx'
import { type CompletionCertificate, useCompletionCertificate } from './useCompletionCertificate.ts'

/** What proves that the agreement was signed, and that nothing was changed since. */
export function CertificateTab({ agreement, signers }: Pick<TabProps, 'agreement' | 'signers'>) {
  const { id, status, signed_file_url } = agreement
  const { certificate, loading, error, fetchCertificate } = useCompletionCertificate()
  const isCompleted = status === 'completed'
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new signed file has a new digest
  useEffect(() => {
    if (isCompleted) void fetchCertificate(id)
  }, [id, isCompleted, signed_file_url, fetchCertificate])
  const { data: fingerprint } = useQuery({
    queryKey: ['inkseal-fingerprint', agreement, signers],
    queryFn: () => computeAgreementFingerprint(agreement, signers),
  })

  if (!isCompleted) {
    return (
      <EmptyHint
        icon={ShieldCheck}
        title="Not signed by everyone yet"
        hint="The certificate and the signed file come with the last signature."
      />
    )
  }
  return (
    <div className="flex flex-col gap-6">
      <SignedDocumentSection agreement={agreement} />
      {error && (
        <Notice
          tone="destructive"
          title="The certificate could not be read."
          actions={
            <Button size="sm" variant="outline" onClick={() => fetchCertificate(id)}>
              Try again
            </Button>
          }
        >
          {error}
        </Notice>
      )}
      {!certificate && loading && <Skeleton className="h-80 w-full" />}
      {certificate && <Certificate {...certificate} fingerprint={fingerprint} />}
    </div>
  )
}

const moment = (time: string | null) => (time ? writeExactMoment(time) : '—')
const codeClass = 'break-all font-mono text-2xs'

function Certificate({
  title,
  sender,
  sentAt,
  completedAt,
  signers,
  files,
  originalSha256,
  signedSha256,
  verifyUrl,
  fingerprint,
}: CompletionCertificate & { fingerprint: string | undefined }) {
  const bad = ['file_changed', 'file_missing']
  const isTouched = bad.includes(files.original) || bad.includes(files.signed)
  return (
    <>
      {isTouched && (
        <Notice tone="destructive" title="A stored file is not the one that was signed.">
          Rely on the copies that were mailed. Anyone can check them at the address below.
        </Notice>
      )}
      <article
        aria-label="Certificate of completion"
        className="flex flex-col gap-5 rounded-lg border border-[#d4d4d8] bg-white p-6 text-[#18181b]"
      >
        <header className="border-[#e4e4e7] border-b pb-4">
          <p className="font-medium text-2xs text-[#1e40af] uppercase tracking-wide">
            Certificate of completion
          </p>
          <h3 className="mt-1 font-semibold text-lg">{title}</h3>
        </header>
        <dl className="grid grid-cols-2 gap-4">
          <CertificateRow icon={Building2} label="Sent by" value={sender} />
          <CertificateRow icon={CalendarCheck} label="Sent" value={moment(sentAt)} />
          <CertificateRow icon={ShieldCheck} label="Completed" value={moment(completedAt)} />
          <CertificateRow
            icon={Link2}
            label="Check a copy"
            value={
              <a href={verifyUrl} target="_blank" rel="noreferrer" className="break-all underline">
                {verifyUrl}
              </a>
            }
          />
        </dl>
        {signers
          .filter(({ signedAt }) => signedAt)
          .map((signer) => (
            <section
              key={signer.email}
              aria-label={signer.name}
              className="border-[#e4e4e7] border-t pt-4"
            >
              <div className="mb-3 flex items-end justify-between gap-4">
                <p>
                  <span className="block font-semibold">{signer.name}</span>
                  <span className="text-[#52525b] text-xs">{signer.email}</span>
                </p>
                {signer.signature && (
                  <img
                    src={signer.signature}
                    alt={`Signature of ${signer.name}`}
                    className="h-12 max-w-40 object-contain"
                  />
                )}
              </div>
              <dl className="grid grid-cols-2 gap-4">
                <CertificateRow
                  icon={CalendarCheck}
                  label="Signed"
                  value={moment(signer.signedAt)}
                />
                <CertificateRow
                  icon={Network}
                  label="Network address"
                  value={signer.ipAddress || 'Not known'}
                />
                <div className="col-span-2">
                  <CertificateRow icon={UserCheck} label="Identity" value={signer.identity} />
                </div>
              </dl>
            </section>
          ))}
        <dl className="flex flex-col gap-3 border-[#e4e4e7] border-t pt-4">
          <CertificateRow
            icon={Hash}
            label="SHA-256 of the file as sent"
            value={<span className={codeClass}>{originalSha256 ?? '—'}</span>}
          />
          <CertificateRow
            icon={Hash}
            label="SHA-256 of the signed file"
            value={<span className={codeClass}>{signedSha256[0] ?? '—'}</span>}
          />
          <CertificateRow
            icon={Fingerprint}
            label="Fingerprint of this record"
            value={<span className={codeClass}>{fingerprint}</span>}
          />
        </dl>
      </article>
    </>
  )
}
