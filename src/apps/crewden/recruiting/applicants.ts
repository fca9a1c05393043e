/*
 * Defines the records for applicants and job postings, and the ordered stages that an applicant
 * can be in. Both lists come newest first.
 */
import { defineRecords } from '#core/data/records.ts'
import type { Tone } from '#core/ui/Badge.tsx'

/**
 * Scoped by position, so useList takes a job's id and gives that job's applicants.
 */
export const applicants = defineRecords({
  table: 'crewden_applicants',
  key: 'crewden-applicants',
  scope: 'job_posting_id',
  order: [['created_at', 'desc']],
  messages: {
    added: 'Applicant added',
    removed: 'Applicant deleted',
    refused: 'Update failed',
  },
})

/**
 * Scoped by workspace instead, so useList takes the workspace's id.
 */
export const postings = defineRecords({
  table: 'crewden_job_postings',
  key: 'crewden-job-postings-whole',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Job posting created' },
})

/** The way from an application to the first day. */
export const stages: readonly { key: string; label: string; tone: Tone }[] = [
  { key: 'applied', label: 'Applied', tone: 'neutral' },
  { key: 'screening', label: 'Screening', tone: 'primary' },
  { key: 'interview', label: 'Interview', tone: 'primary' },
  { key: 'offer', label: 'Offer', tone: 'warning' },
  { key: 'hired', label: 'Hired', tone: 'success' },
  { key: 'rejected', label: 'Rejected', tone: 'destructive' },
]
