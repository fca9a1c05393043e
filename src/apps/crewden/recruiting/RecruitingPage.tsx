/*
 * Shows one position's applicants as a board with a column for each stage, and opens the dialogs
 * that add positions, add or edit applicants and hire. The chosen position decides which
 * applicants are loaded, and their rows become the cards. A dragged card and a stage picked on a
 * card end in the same move function, which either writes the new stage or opens the hire dialog.
 * Which dialog is open is held in the page's state, and closing one clears it.
 */
import { Briefcase, FilePenLine, Plus, Star, UserPlus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import type { Row } from '#core/data/client.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Board } from '#core/views/Board.tsx'
import { CardTitle } from '#core/views/CardTitle.tsx'
import jobPostings from '../modules/jobPostings.ts'
import { useModuleRegister } from '../parts/useModuleRegister.ts'
import { HireDialog } from '../people/HireDialog.tsx'
import { wordsOf } from '../records/module.ts'
import { nameOf } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { ApplicantDialog } from './ApplicantDialog.tsx'
import { applicants, postings, stages } from './applicants.ts'

type Applicant = Row<'crewden_applicants'>

/** The applicants of a position, from the application to the first day. */
export default function RecruitingPage() {
  const { workspaceId, me } = useCrew()
  const navigate = useNavigate()
  const { rows: jobs, query: jobQuery } = postings.useList(workspaceId)
  const [chosen, setChosen] = useState<string>()
  // A choice that isn't in the list, or none yet, falls back to the first position, which is the
  // newest because postings are ordered by created_at descending. With no positions job is
  // undefined, and the dialogs that need it stay shut.
  const job = jobs.find(({ id }) => id === chosen) ?? jobs[0]
  const { rows, query } = applicants.useList(job?.id)
  // 'job' asks for a new position, 'applicant' for a new applicant, and a row for editing that
  // applicant. Sharing one state means that only one of these can be open at a time.
  const [asked, setAsked] = useState<'job' | Applicant | 'applicant'>()
  const [hired, setHired] = useState<Applicant>()

  const register = useModuleRegister(jobPostings)
  const addJob: Command = {
    id: 'job.add',
    label: 'Add position',
    icon: Briefcase,
    run: () => setAsked('job'),
  }
  // Unavailable until there is a position, because an applicant is saved under a job's id.
  const addApplicant: Command = {
    id: 'applicant.add',
    label: 'Add applicant',
    icon: Plus,
    available: job !== undefined,
    run: () => setAsked('applicant'),
  }
  const writeOffer: Command = {
    id: 'offer.write',
    label: 'Write an offer',
    icon: FilePenLine,
    available: me.hires,
    run: () => navigate('/scrivana?template=offer-letter'),
  }
  useCommands([writeOffer, addJob, addApplicant])
  // Moving somebody without an employee_id to 'hired' only opens the hire dialog; no stage is
  // written here. A move from 'interview' to 'offer', or to 'hired' with an employee_id, updates
  // the row at once.
  const move = (applicant: Applicant, stage: string) =>
    // Whoever is hired gets a record first.
    stage === 'hired' && !applicant.employee_id
      ? setHired(applicant)
      : applicants.update({ id: applicant.id, stage })

  // Each stage gets a column even without cards, and the cards keep the order of rows, newest
  // first. An applicant whose stage matches no key in stages would appear in no column.
  const columns = useMemo(
    () =>
      stages.map(({ key, label }) => ({
        id: key,
        name: label,
        isFixed: true,
        cards: rows.filter(({ stage }) => stage === key),
      })),
    [rows],
  )

  // The inner query view is told that it isn't empty, so a position without applicants still shows
  // the board with its columns. A position added through the dialog becomes the chosen one only
  // after postings.add has resolved with its id, so an add that throws leaves the choice as it
  // was.
  return (
    <div className="flex h-full min-h-0 flex-col gap-4 py-5">
      <Toolbar className="px-6">
        <Select
          aria-label="Position"
          className="w-72"
          value={job?.id ?? null}
          placeholder="No position yet"
          onValueChange={setChosen}
          options={jobs.map(({ id, title, status }) => ({
            value: id,
            label: title,
            detail: status === 'open' ? undefined : wordsOf(status),
          }))}
        />
        <div className="ml-auto flex flex-wrap gap-2">
          {me.hires && <CommandButton command={writeOffer} />}
          <CommandButton command={addJob} />
          <CommandButton command={addApplicant} variant="default" />
        </div>
      </Toolbar>
      <QueryView
        query={jobQuery}
        empty={
          <EmptyState
            icon={Briefcase}
            title="No positions yet"
            description="Each one has its applicants, from the application to the first day."
            command={addJob}
          />
        }
      >
        {() => (
          <QueryView query={query} isEmpty={() => false}>
            {() => (
              <Board
                label="Applicants"
                emptyText="No applicants"
                columnWidth={220}
                className="max-h-none min-h-0 flex-1 px-6 pb-4"
                columns={columns}
                cardId={({ id }) => id}
                cardName={nameOf}
                renderName={(column) => {
                  // The columns built above carry no tone, so it is looked up by the column's id,
                  // which is the stage's key.
                  const stage = stages.find(({ key }) => key === column.id)
                  return <Badge tone={stage?.tone}>{column.name}</Badge>
                }}
                renderCard={(applicant) => (
                  <ApplicantCard
                    applicant={applicant}
                    onMove={(stage) => move(applicant, stage)}
                    onHire={() => setHired(applicant)}
                  />
                )}
                onOpen={setAsked}
                onMoveCard={(applicant, stage) => void move(applicant, stage)}
              />
            )}
          </QueryView>
        )}
      </QueryView>
      {asked === 'job' && workspaceId && (
        <RegisterDialog
          register={{
            ...register,
            records: {
              ...register.records,
              // The new position is the one to look at.
              add: async (row: never) => setChosen((await postings.add(row)).id),
            },
          }}
          scopeId={workspaceId}
          onClose={() => setAsked(undefined)}
        />
      )}
      {asked && asked !== 'job' && job && (
        <ApplicantDialog
          job={job}
          applicant={asked === 'applicant' ? undefined : asked}
          onClose={() => setAsked(undefined)}
        />
      )}
      {hired && job && (
        <HireDialog
          applicant={{
            id: hired.id,
            first_name: hired.first_name,
            last_name: hired.last_name,
            email: hired.email,
            phone: hired.phone,
            job_title: job.title,
            department_id: job.department_id,
            employment_type: job.employment_type,
          }}
          onClose={() => setHired(undefined)}
        />
      )}
    </div>
  )
}

interface ApplicantCardProps {
  applicant: Applicant
  /**
   * Gets the key of the picked stage. The page answers with its move function, so picking 'hired'
   * may open a dialog instead of updating.
   */
  onMove: (stage: string) => unknown
  onHire: () => void
}

/**
 * Stars write the rating straight to the records, while stage and hiring go through the page. With
 * a rating of 3 the first three stars are filled, and null counts as 0; pressing a star stores its
 * number, so the lowest rating that can be set here is 1. The hire button shows only at 'offer'
 * and only while employee_id is empty, so it isn't offered for somebody who already has a record.
 */
function ApplicantCard({ applicant, onMove, onHire }: ApplicantCardProps) {
  const { id, source, stage, rating, employee_id } = applicant
  /** A press on a control is none on the card. */
  const apart = { onClick: (event: React.MouseEvent) => event.stopPropagation() }
  return (
    <div className="flex flex-col gap-2 p-2.5">
      <div className="flex items-center gap-2">
        <Avatar name={nameOf(applicant)} />
        <div className="min-w-0">
          <CardTitle className="block truncate font-medium">{nameOf(applicant)}</CardTitle>
          <p className="text-muted-foreground text-xs">{wordsOf(source)}</p>
        </div>
      </div>
      <div {...apart} className="-ml-1 flex items-center">
        {[1, 2, 3, 4, 5].map((star) => (
          <button
            key={star}
            type="button"
            aria-label={`${star} of 5 stars`}
            aria-pressed={(rating ?? 0) >= star}
            onClick={() => applicants.update({ id, rating: star })}
            className="p-1"
          >
            <Star
              aria-hidden
              className={cn(
                'size-4',
                (rating ?? 0) >= star ? 'fill-warning text-warning' : 'text-muted-foreground/50',
              )}
            />
          </button>
        ))}
      </div>
      <div {...apart} className="flex gap-2">
        <Select
          aria-label={`Stage of ${nameOf(applicant)}`}
          size="sm"
          value={stage}
          onValueChange={onMove}
          options={stages.map(({ key, label }) => ({ value: key, label }))}
        />
        {stage === 'offer' && !employee_id && (
          <Button size="sm" onClick={onHire}>
            <UserPlus aria-hidden />
            Hire
          </Button>
        )}
      </div>
    </div>
  )
}
