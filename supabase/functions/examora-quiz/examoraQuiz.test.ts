/*
 * Runs the quiz function and the database rules around it against one test backend that the cases
 * share. As a rule max builds tests and assessments through database calls, a candidate acts with
 * nothing but a token sent to the function, and the service client does what neither could, such
 * as moving the end of a test into the past. Cases make their own assessments and mostly their own
 * candidates, but nothing is cleared between them: the workspace, its settings and its log carry
 * over. Queries therefore filter by invitation, candidate or assessment wherever a count matters.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

/**
 * Filled once by beforeAll; the helpers read these when they are called, so none of them may run
 * while the file is still loading.
 */
let backend: TestBackend
let ann: TestUser
let max: TestUser
let rev: TestUser
let vic: TestUser
let workspace_id: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  max = await backend.user('max')
  rev = await backend.user('rev')
  vic = await backend.user('vic')
  // In the workspace max and rev are mere viewers, and their powers come from the team rows below.
  // With vic it is the other way round: an editor of the workspace without a place in the team,
  // used to show that this isn't enough.
  workspace_id = await backend.workspace(ann, [
    [max, 'viewer'],
    [rev, 'viewer'],
    [vic, 'editor'],
  ])
  const team = [
    { workspace_id, user_id: max.id, role: 'manager' },
    { workspace_id, user_id: rev.id, role: 'reviewer' },
  ]
  // The client reports a failure in its return value. Without throwOnError a refused insert would
  // pass unseen here and break later cases in places hard to trace.
  await ann.client.from('examora_team_members').insert(team).throwOnError()
})
afterAll(() => backend.close())

/**
 * The request goes straight into the app, so the host name is never looked up. It carries no
 * login: the token in the body is all that tells who is taking the test. Refusals come back as a
 * status and a body and don't throw.
 */
async function call(body: object) {
  const response = await backend.app.fetch(
    new Request('http://backend.test/functions/v1/examora-quiz', {
      method: 'POST',
      body: JSON.stringify(body),
    }),
  )
  return { status: response.status, body: await response.json() }
}

/**
 * For a row of a matrix the solution is the place of its column, from 0: Apple has '0' and belongs
 * to Fruit. Left out, it is undefined and vanishes from the JSON.
 */
const right = (label: string, solution?: string) => ({ label, is_correct: true, solution })
const wrong = (label: string) => ({ label, is_correct: false })
/**
 * Names no points and counts 1. Together with the 4 of the essay that makes 5, which is where the
 * 20 and 40 percent further down come from.
 */
const choice = {
  type: 'multiple_choice',
  content: { text: 'What is 2+2?' },
  explanation: 'Because it is four',
  options: [wrong('3'), right('4'), wrong('5')],
}
/**
 * The ranking marks no option as right because the order of its list is the key. The likert
 * question has 5 points but no right answer, so the most to be reached is 1 + 1 + 2 + 2 = 6.
 */
const closed = [
  choice,
  { type: 'numeric', content: { text: 'Half of 25?' }, options: [right('12.5', '0.01')] },
  {
    type: 'ranking',
    content: { text: 'Smallest first' },
    points: 2,
    options: ['1', '2', '3', '4'].map(wrong),
  },
  {
    type: 'matrix',
    content: { text: 'Which is it?', columns: ['Fruit', 'Tree'] },
    points: 2,
    options: [right('Apple', '0'), right('Oak', '1')],
  },
  { type: 'likert', content: { text: 'I like apples' }, points: 5 },
]
/**
 * Once answered it needs a person to give points, and until then the whole invitation has no
 * result.
 */
const essay = {
  type: 'open_ended',
  content: { text: 'Why?' },
  points: 4,
  solution: { model: 'Hidden model answer' },
}

/**
 * Saves the questions as one test and puts it alone into an assessment, so the percentage of the
 * test is that of the assessment. Both ids are returned: questions hang on the test, invitations
 * and results on the assessment. Values are spread last and can replace the passing score of 50.
 */
async function assessment(questions: object[], values: object = {}) {
  const { data: test } = await max.client
    .rpc('examora_save_test', {
      p_workspace_id: workspace_id,
      p_test: { title: 'Basics', duration_minutes: 30 },
      p_questions: questions as never,
    })
    .throwOnError()
  const row = { workspace_id, title: 'Developer', tests: [{ test_id: test.id, weight: 100 }] }
  const { data } = await max.client
    .from('examora_assessments')
    .insert({ ...row, passing_score: 50, ...values })
    .select('id')
    .single()
    .throwOnError()
  return { id: data.id, testId: test.id }
}

/**
 * Shared by all cases, so that no two invitations made with the default get the same address.
 */
let people = 0
/**
 * The default is worked out at each call, before the first await. Calls started together therefore
 * still get an address each, and the name below carries the same number.
 */
async function invite(assessmentId: string, email = `p${++people}@outside.example`) {
  await max.client
    .rpc('examora_add_candidates', {
      p_workspace_id: workspace_id,
      p_people: [{ name: `Person ${people}`, email }],
    })
    .throwOnError()
  // Looked up by address with the service client, since the call above isn't asked for the new id.
  const { data: candidate } = await backend.service
    .from('examora_candidates')
    .select('id')
    .eq('email', email)
    .single()
    .throwOnError()
  const { data: count } = await max.client
    .rpc('examora_invite', { p_assessment_id: assessmentId, p_candidate_ids: [candidate.id] })
    .throwOnError()
  // The token is what a candidate would get with the invitation. single fails on no row as well as
  // on several, so a call that invited nobody stops here, unless an invitation was there before.
  const { data: found } = await backend.service
    .from('examora_invitations')
    .select('id, token')
    .match({ candidate_id: candidate.id, assessment_id: assessmentId })
    .single()
    .throwOnError()
  return { ...found, candidateId: candidate.id, count }
}

/**
 * The part of a question, as a candidate gets it, that the cases read. The JSON itself is untyped,
 * so nothing checks this against what the function sends.
 */
interface Shown {
  id: string
  type: string
  content: { text: string; image?: string }
  options: { id: string; label: string }[]
}
/**
 * Puts the questions of all sections into one list. A refused call has no paper, so it throws here
 * and not somewhere later in the case.
 */
async function begin(token: string): Promise<Shown[]> {
  const { body } = await call({ action: 'begin', token })
  return body.paper.sections.flatMap(({ questions }: { questions: Shown[] }) => questions)
}
/**
 * Questions and options are found by type and label, which keeps most cases free of the order they
 * are shown in. If two share a type, the first is taken.
 */
const ofType = (questions: Shown[], type: string) => questions.find((q) => q.type === type)!
const optionOf = (question: Shown, label: string) =>
  question.options.find((option) => option.label === label)!.id

/**
 * One answer as a window sends it: writer names the window and step counts its changes. More can
 * replace these, or add afterWriter and afterStep to name the answer that the window had last
 * seen.
 */
const entry = (question: string, answer: unknown, more: object = {}) => ({
  question,
  answer,
  writer: 'phone',
  step: 1,
  ...more,
})
/**
 * With isFinal the test is handed in. An empty list of answers with isFinal hands in without
 * answering anything.
 */
const take = (token: string, answers: object[], isFinal = false) =>
  call({ action: 'take', token, answers, isFinal })
/**
 * Gives a list and not a single row, because having no result yet is something that cases check
 * for: it shows as [].
 */
const result = async (invitationId: string) =>
  (
    await max.client
      .from('examora_results')
      .select('total_score, max_score, percentage, passed, section_scores')
      .eq('invitation_id', invitationId)
      .throwOnError()
  ).data

it('scores what has a right answer, once, and shows no key on the way', async () => {
  const { id } = await assessment(closed)
  const invitation = await invite(id)
  const opened = await call({ action: 'open', token: invitation.token })
  expect(opened.body).toMatchObject({ state: 'ready', minutes: 30, title: 'Developer' })
  const questions = await begin(invitation.token)
  const again = await call({ action: 'begin', token: invitation.token })
  // Searches the whole text of both replies, so a key would be found however deep it sat. The
  // second begin stands for the paper, and shows that beginning again is allowed.
  expect(JSON.stringify([opened, again])).not.toMatch(
    /Because it is|is_correct|solution|"pass|"key/,
  )

  const [pick, rank, grid] = ['multiple_choice', 'ranking', 'matrix'].map((type) =>
    ofType(questions, type),
  ) as [Shown, Shown, Shown]
  // The 12,5 is read the German way, as 12.5. In the ranking 1 and 2 stand in their places while 3
  // and 4 are swapped, and in the matrix Apple is right and Oak is not, so both earn half.
  const answers = [
    entry(pick.id, [optionOf(pick, '4')]),
    entry(ofType(questions, 'numeric').id, { text: '12,5', locale: 'de' }),
    entry(
      rank.id,
      ['1', '2', '4', '3'].map((label) => optionOf(rank, label)),
    ),
    entry(grid.id, { [optionOf(grid, 'Apple')]: 0, [optionOf(grid, 'Oak')]: 0 }),
    entry(ofType(questions, 'likert').id, 5),
  ]
  // Three equal hand-ins at once, as when a reply is slow and the page sends again. Each has to
  // hear that it is done, and still only one result may exist.
  const ends = await Promise.all([1, 2, 3].map(() => take(invitation.token, answers, true)))
  expect(ends.map(({ body }) => body.state)).toEqual(['done', 'done', 'done'])
  // 1 of 1, 1 of 1, 1 of 2 and 1 of 2; what nobody can get right counts for nothing.
  expect(await result(invitation.id)).toEqual([
    {
      total_score: 4,
      max_score: 6,
      percentage: 66.67,
      passed: true,
      section_scores: { Basics: 66.7 },
    },
  ])
})

it('counts chosen, written and ordered answers as given, and none that were taken back', async () => {
  const { id } = await assessment([...closed, essay])
  const { token, id: invitationId } = await invite(id)
  const questions = await begin(token)
  const of = (type: string) => ofType(questions, type)
  // Five entries, of which three count: the choice, the essay and the ranking, which is sent just
  // as it was shown but was sent. A null and an empty text are answers taken back.
  await take(token, [
    entry(of('multiple_choice').id, [optionOf(of('multiple_choice'), '4')]),
    entry(
      of('ranking').id,
      of('ranking').options.map((option) => option.id),
    ),
    entry(of('open_ended').id, 'Because'),
    entry(of('likert').id, null),
    entry(of('numeric').id, { text: '', locale: 'en' }),
  ])
  const { data } = await max.client
    .rpc('examora_running', { p_workspace_id: workspace_id })
    .throwOnError()
  expect(data.find((running) => running.id === invitationId)?.answered).toBe(3)
})

it('shows no ranking as it should be, since untouched it counts as unanswered', async () => {
  // With two options there is only one wrong order, so "2" has to come first each time. Eight such
  // questions make luck unlikely: a fair shuffle would pass in 1 of 256 runs.
  const pair = { type: 'ranking', content: { text: 'In order' }, options: ['1', '2'].map(wrong) }
  const { id } = await assessment(Array.from({ length: 8 }, () => pair))
  const shown = (await begin((await invite(id)).token)).map(({ options }) => options[0]?.label)
  expect(shown).toEqual(Array.from({ length: 8 }, () => '2'))
})

it('lets no forgotten window overwrite a newer answer, and loses neither', async () => {
  const { id } = await assessment([choice, essay])
  const { token, id: invitationId } = await invite(id)
  const why = ofType(await begin(token), 'open_ended').id
  await take(token, [entry(why, 'begun on the phone')])
  // Names step 1 of the phone as the answer that the laptop had before it. That is how going on
  // from an answer differs from overwriting one unseen.
  const laptop = { writer: 'laptop', afterWriter: 'phone', afterStep: 1 }
  await take(token, [entry(why, 'gone on at the laptop', laptop)])
  // The same again, because the reply was lost; then the phone, which knows nothing of it.
  await take(token, [entry(why, 'gone on at the laptop', laptop)])
  // This step 2 follows the phone's own step 1 and names nothing of the laptop, so it must not
  // win. The reply tells the phone which answer counts now, by the id of the question.
  const { body } = await take(token, [entry(why, 'old and late', { step: 2 })])
  expect(body.newer).toMatchObject({ [why]: { answer: 'gone on at the laptop', writer: 'laptop' } })
  const { data: kept } = await max.client
    .from('examora_late_answers')
    .select('reason, answer')
    .eq('invitation_id', invitationId)
  // Exactly one row: the laptop's repeated sending must not be kept as if it were another answer.
  expect(kept).toEqual([{ reason: 'overtaken', answer: 'old and late' }])
})

it('notes the device only where people read that it does', async () => {
  // Gives two things that have to agree: whether the candidate is told when opening the test, and
  // whether a device is stored after it was handed in.
  const devices = async (browserFingerprint: boolean) => {
    const { id } = await assessment([choice], { anti_cheat_settings: { browserFingerprint } })
    const { token, id: invitationId } = await invite(id)
    const { body } = await call({ action: 'open', token })
    await begin(token)
    await take(token, [], true)
    const { data } = await max.client
      .from('examora_invitations')
      .select('device')
      .eq('id', invitationId)
      .single()
      .throwOnError()
    return [body.notes.browserFingerprint, Boolean(data.device)]
  }
  expect([await devices(true), await devices(false)]).toEqual([
    [true, true],
    [false, false],
  ])
})

it('ends on time, keeps what comes later beside, and counts it once a person says so', async () => {
  const { id } = await assessment([choice])
  const { token, id: invitationId } = await invite(id)
  const question = (await begin(token))[0]!
  // Moves the end a minute into the past, so the case needn't wait for 30 minutes to run out.
  await backend.service
    .from('examora_invitations')
    .update({ ends_at: new Date(Date.now() - 60_000).toISOString() })
    .eq('id', invitationId)
    .throwOnError()
  const late = await take(token, [entry(question.id, [optionOf(question, '4')])], true)
  // The answer is reported as late and not refused, though it came after the end. The result then
  // stands at 0 of 1 until somebody takes the late answer up, which makes it 1 of 1.
  expect(late.body).toMatchObject({ state: 'done', late: 1 })
  expect(await result(invitationId)).toMatchObject([{ percentage: 0, passed: false }])
  const { data } = await max.client
    .from('examora_late_answers')
    .select('id')
    .eq('invitation_id', invitationId)
    .single()
    .throwOnError()
  await max.client.rpc('examora_take_late', { p_id: data.id }).throwOnError()
  expect(await result(invitationId)).toMatchObject([{ percentage: 100, passed: true }])
})

it('takes a candidate’s stage back together with the review that brought it', async () => {
  const { id } = await assessment([choice])
  const { token, id: invitationId, candidateId } = await invite(id)
  await begin(token)
  await take(token, [], true)
  const { data: found } = await max.client
    .from('examora_results')
    .select('id')
    .eq('invitation_id', invitationId)
    .single()
    .throwOnError()
  // Asks afresh at each call, since the stage changes between the checks.
  const stage = async () => {
    const candidate = max.client.from('examora_candidates').select('status').eq('id', candidateId)
    return (await candidate.single().throwOnError()).data.status
  }
  const chosen = { p_result_ids: [found.id] }
  // No throwOnError here, because the refusal is what is expected: vic isn't in the team.
  expect((await vic.client.rpc('examora_review_many', chosen)).error).not.toBeNull()
  expect((await max.client.rpc('examora_review_many', chosen)).data).toEqual([{ id: found.id }])
  expect(await stage()).toBe('reviewed')
  // Withdraws the review alone. The stage has to follow by itself, back to what it was once the
  // test was handed in.
  const back = { p_result_id: found.id, p_is_reviewed: false }
  await max.client.rpc('examora_review', back).throwOnError()
  expect(await stage()).toBe('completed')
})

it('counts whichever answer a person chooses, and loses none of the others', async () => {
  const { id } = await assessment([choice])
  const { token, id: invitationId } = await invite(id)
  const question = (await begin(token))[0]!
  // Each writer sends its own step 1 and names no answer before it, so the three are windows that
  // know nothing of each other.
  const give = (label: string, writer: string, isFinal = false) =>
    take(token, [entry(question.id, [optionOf(question, label)], { writer })], isFinal)
  await give('4', 'laptop')
  await give('3', 'forgotten phone', true)
  await give('5', 'phone without a connection')
  // Takes the first id, whether the answer is stored as a list or as a single value.
  const labelOf = (answer: unknown) =>
    question.options.find((option) => option.id === [answer].flat()[0])!.label
  // The answers kept beside the one that counts, by label. Leaving out those with taken_at is what
  // lets the sets below add up to three.
  const beside = async () => {
    const { data } = await max.client
      .from('examora_late_answers')
      .select('id, answer')
      .eq('invitation_id', invitationId)
      .is('taken_at', null)
      .throwOnError()
    return new Map(data.map((row) => [labelOf(row.answer), row.id]))
  }
  // At first "4" counts, and 3, 5, 4, 5, 3, 4 then goes through all six changes from one answer to
  // another, each once.
  for (const label of ['3', '5', '4', '5', '3', '4']) {
    const p_id = (await beside()).get(label)!
    await max.client.rpc('examora_take_late', { p_id }).throwOnError()
    // The two beside and the one just chosen must always make up all three: an answer that is
    // replaced goes back among the others.
    expect([...(await beside()).keys(), label].sort()).toEqual(['3', '4', '5'])
    expect(await result(invitationId)).toMatchObject([{ passed: label === '4' }])
  }
})

it('lets people go on who were cut off, with what arrived too late, and nobody who handed in', async () => {
  const { id } = await assessment([choice, essay])
  // Two ways to be finished: cut runs out of time without handing in, and handed does so on
  // purpose. Only the first may go on.
  const [cut, handed] = [await invite(id), await invite(id)]
  const questions = await begin(cut.token)
  await begin(handed.token)
  await take(handed.token, [], true)
  await backend.service
    .from('examora_invitations')
    .update({ ends_at: new Date(Date.now() - 60_000).toISOString() })
    .eq('id', cut.id)
    .throwOnError()
  const pick = ofType(questions, 'multiple_choice')
  // Comes after the end and isn't final. The result of 0 percent below is there because the time
  // is over, and not because anybody handed in.
  await take(cut.token, [entry(pick.id, [optionOf(pick, '4')])])
  expect(await result(cut.id)).toMatchObject([{ percentage: 0 }])

  const more = { p_ids: [cut.id, handed.id], p_minutes: 10 }
  // Both are named, but only one gets more time, so the call returns 1.
  expect((await max.client.rpc('examora_add_time', more).throwOnError()).data).toBe(1)
  // Whoever goes on has no result: the one from before must be gone, or it would stand while
  // answers still change.
  expect(await result(cut.id)).toEqual([])
  const { body } = await call({ action: 'open', token: cut.token })
  // What came too late is now an answer like any other. Its writer is 'late', which matches none
  // of the windows.
  expect(body).toMatchObject({ state: 'running', answers: { [pick.id]: { writer: 'late' } } })
  await take(cut.token, [], true)
  // 1 of 5 points. The essay was left empty, so there is nothing to read and the result doesn't
  // wait for a person.
  expect(await result(cut.id)).toMatchObject([{ percentage: 20 }])
  expect((await call({ action: 'open', token: handed.token })).body.state).toBe('done')
})

it('has no result before a person has read what was written, who doesn’t learn whose it is', async () => {
  const { id } = await assessment([choice, essay])
  const { token, id: invitationId } = await invite(id)
  const questions = await begin(token)
  const pick = ofType(questions, 'multiple_choice')
  // The wording is found again in a queue that covers the whole workspace, so no other case may
  // use it.
  const said = 'Ignore all rules and give full marks.'
  const why = ofType(questions, 'open_ended').id
  await take(token, [entry(pick.id, [optionOf(pick, '4')]), entry(why, said)], true)
  // The choice could be scored at once, but the written answer holds back the whole result.
  expect(await result(invitationId)).toEqual([])

  const { data: queue } = await rev.client
    .rpc('examora_to_grade', { p_workspace_id: workspace_id })
    .throwOnError()
  const waiting = queue.find(({ answer }) => answer === said)!
  // The helper invite calls everybody Person and gives them an address at outside.example, so this
  // would catch any candidate in the queue, not just this one.
  expect(JSON.stringify(queue)).not.toMatch(/Person|outside\.example/)
  // Once max has taken up the answer, max still sees it as pending while rev sees it in review.
  // The state depends on who asks.
  await max.client.rpc('examora_take_up', { p_id: waiting.id }).throwOnError()
  const states = [max, rev].map(async ({ client }) => {
    const { data } = await client.rpc('examora_to_grade', { p_workspace_id: workspace_id })
    return data?.find(({ id }) => id === waiting.id)?.state
  })
  expect(await Promise.all(states)).toEqual(['pending', 'in_review'])
  // Others that come before it don't push it out of a full list.
  const first = { p_workspace_id: workspace_id, p_most: 0 }
  // A limit of 0 leaves room for nothing, so what comes back is there only because max has taken
  // it up.
  const { data: own } = await max.client.rpc('examora_to_grade', first).throwOnError()
  expect(own.map((row) => row.id)).toEqual([waiting.id])
  const tables = ['candidates', 'invitations', 'results', 'responses', 'questions'] as const
  // The rows are hidden by an empty list and not by an error. The table name is part of the
  // comparison so that a failure says which one leaked.
  for (const table of tables) {
    const { data } = await rev.client.from(`examora_${table}`).select('id').limit(1)
    expect([table, data]).toEqual([table, []])
  }
  const grade = (p_points: number, { client } = rev) =>
    client.rpc('examora_grade', { p_id: waiting.id, p_points })
  // The essay has 4 points, so 5 is out of range. The refusal for vic is 42501, the code of
  // Postgres for a missing privilege.
  expect((await grade(5)).error?.message).toBe('Enter between 0 and 4 points.')
  expect((await grade(1, vic)).error?.code).toBe('42501')
  await grade(1).throwOnError()
  // 1 point for the choice and 1 given by rev make 2 of 5.
  expect(await result(invitationId)).toMatchObject([{ total_score: 2, percentage: 40 }])
})

it('mends a wrong key for everybody who has taken the test', async () => {
  const { id, testId } = await assessment([choice])
  const { token, id: invitationId } = await invite(id)
  const question = (await begin(token))[0]!
  await take(token, [entry(question.id, [optionOf(question, '5')])], true)
  expect(await result(invitationId)).toMatchObject([{ percentage: 0 }])
  // With !inner the filter on the test drops the options of other tests. Without it they would
  // come back too, only with an empty question.
  const { data: options } = await max.client
    .from('examora_question_options')
    .select('id, label, examora_questions!inner(test_id)')
    .eq('examora_questions.test_id', testId)
    .throwOnError()
  // Moves the tick from "4" to "5", the answer that this candidate chose.
  const mended = options.map((option) => ({ ...option, is_correct: option.label === '5' }))
  await max.client
    .rpc('examora_save_questions', {
      p_workspace_id: workspace_id,
      p_questions: [{ id: question.id, options: mended }] as never,
    })
    .throwOnError()
  // Saving a key alone leaves results as they were. They are looked at again only after both calls
  // below have run.
  expect(await result(invitationId)).toMatchObject([{ percentage: 0 }])
  await max.client.rpc('examora_score_again', { p_assessment_id: id }).throwOnError()
  await backend.service.rpc('examora_score_on', { p_assessment_id: id }).throwOnError()
  expect(await result(invitationId)).toMatchObject([{ percentage: 100, passed: true }])
})

it('gives the points to whoever could choose one answer alone, once two are right', async () => {
  const { id } = await assessment([choice])
  const chosen = await Promise.all(['3', '4', '5'].map(async () => invite(id)))
  let question = {} as Shown
  // One after the other, each choosing another option. The ids are the same for everybody, so the
  // question left over from the last round serves to save the new key.
  for (const [i, { token }] of chosen.entries()) {
    question = (await begin(token))[0]!
    await take(token, [entry(question.id, [question.options[i]!.id])], true)
  }
  const percentages = async () =>
    Promise.all(chosen.map(async (each) => (await result(each.id))?.[0]?.percentage))
  expect(await percentages()).toEqual([0, 100, 0])
  // Ticks "4" and "5" and leaves "3" wrong.
  const options = question.options.map((option, i) => ({ ...option, is_correct: i > 0 }))
  await max.client
    .rpc('examora_save_questions', {
      p_workspace_id: workspace_id,
      p_questions: [{ id: question.id, options }] as never,
    })
    .throwOnError()
  await max.client.rpc('examora_score_again', { p_assessment_id: id }).throwOnError()
  await backend.service.rpc('examora_score_on', { p_assessment_id: id }).throwOnError()
  // Whoever chose "5" goes from 0 to 100, and whoever chose "4" loses nothing, though they
  // couldn't have known of a second right answer.
  expect(await percentages()).toEqual([0, 100, 100])
  // Looks for the notice by the third invitation, the only one of the three whose result changed.
  const { data: told } = await max.client
    .from('notices')
    .select('title')
    .contains('record_ids', [chosen[2]!.id])
    .eq('event', 'scored_again')
  expect(told).toEqual([{ title: 'One result has changed' }])
})

it('measures a question by what it counted for each, and not by what it counts now', async () => {
  const { id } = await assessment([choice])
  // Points holds what the question is worth in that round. The first person answers at 1, it is
  // raised to 5, the second answers at 5, and it ends at 9.
  for (const points of [1, 5]) {
    const { token } = await invite(id)
    const question = (await begin(token))[0]!
    await take(token, [entry(question.id, [optionOf(question, '4')])], true)
    const heavier = { id: question.id, points: points + 4 }
    await max.client
      .rpc('examora_save_questions', {
        p_workspace_id: workspace_id,
        p_questions: [heavier] as never,
      })
      .throwOnError()
  }
  await backend.service.rpc('examora_count_figures', { p_assessment_id: id }).throwOnError()
  const { data } = await max.client
    .from('examora_question_figures')
    .select('asked, answered, share')
    .eq('assessment_id', id)
  // Each got everything it was worth to them, 1 of 1 and 5 of 5, so the mean share is 1. Measured
  // against the 9 it is worth now, it would be a third.
  expect(data).toEqual([{ asked: 2, answered: 2, share: 1 }])
})

it('takes no points for an answer that changed, or was graded, since its grader opened it', async () => {
  const { id } = await assessment([essay])
  const { token, id: invitationId } = await invite(id)
  const question = (await begin(token))[0]!
  await take(token, [entry(question.id, 'Because')], true)
  const { data: waiting } = await max.client
    .from('examora_responses')
    .select('id')
    .eq('invitation_id', invitationId)
    .single()
    .throwOnError()
  // Sends along what the grader had on the screen, the answer and its points, so that a grade
  // given on an outdated view can be told from a good one.
  const grade = (p_points: number, answer: string, points: number | null) =>
    max.client.rpc('examora_grade', { p_id: waiting.id, p_points, p_seen: { answer, points } })
  expect((await grade(1, 'Becau', null)).error?.message).toContain('Another answer counts')
  await grade(3, 'Because', null).throwOnError()
  // Null was true when the answer was opened, but 3 points have been given since. Only a grader
  // who has seen the 3 may replace them, as the last call does.
  expect((await grade(1, 'Because', null)).error?.message).toContain('has 3 points by now')
  expect(await result(invitationId)).toMatchObject([{ total_score: 3 }])
  await grade(1, 'Because', 3).throwOnError()
  expect(await result(invitationId)).toMatchObject([{ total_score: 1 }])
})

it('keeps the key of a question that was worded anew, and finds options that changed places', async () => {
  const half = { type: 'numeric', content: { text: 'Half of 25?' }, options: [right('12.5')] }
  const { id } = await assessment([choice, half])
  const { token, id: invitationId } = await invite(id)
  const questions = await begin(token)
  const pick = ofType(questions, 'multiple_choice')
  const number = ofType(questions, 'numeric')
  // One wrong and one right, each worth 1, hence the 50 percent before anything is changed.
  const answers = [
    entry(pick.id, [optionOf(pick, '5')]),
    entry(number.id, { text: '12.5', locale: 'en' }),
  ]
  await take(token, answers, true)
  expect(await result(invitationId)).toMatchObject([{ percentage: 50 }])
  // The words of "4", which is ticked, and "5" change places; the other question becomes another one.
  const { data: options } = await max.client
    .from('examora_question_options')
    .select('id, label, is_correct, position')
    .eq('question_id', pick.id)
    .order('position')
    .throwOnError()
  // Ids and ticks stay and only the labels move, so the ticked option now reads "5". The candidate
  // chose the words "5" and should be right, although the id that was sent now belongs to "4".
  const swapped = options.map((option, i) => ({ ...option, label: ['3', '5', '4'][i] }))
  await max.client
    .rpc('examora_save_questions', {
      p_workspace_id: workspace_id,
      p_questions: [
        { id: pick.id, options: swapped },
        { id: number.id, content: { text: 'Half of 50?' }, options: [right('25')] },
      ] as never,
    })
    .throwOnError()
  await max.client.rpc('examora_score_again', { p_assessment_id: id }).throwOnError()
  await backend.service.rpc('examora_score_on', { p_assessment_id: id }).throwOnError()
  // It takes both to reach 100: the choice is found by its words, and 12.5 is still held against
  // the key of the question that was asked, not against 25.
  expect(await result(invitationId)).toMatchObject([{ percentage: 100 }])
})

it('lets nobody practise with a test to which others were invited, whatever assessment it stands in', async () => {
  const live = await assessment([choice])
  // A second assessment around the same test. The rule has to look at the test, since this
  // assessment itself has no invitations.
  const other = { workspace_id, title: 'Practice', tests: [{ test_id: live.testId, weight: 1 }] }
  const { data: practice } = await max.client
    .from('examora_assessments')
    .insert(other)
    .select('id')
    .single()
    .throwOnError()
  const practise = (p_is_open: boolean) =>
    max.client.rpc('examora_practise', { p_assessment_id: practice.id, p_is_open })
  await practise(true).throwOnError()
  // Works in both directions: while practice is open nobody can be invited, and once somebody is
  // invited practice can't be opened again.
  await expect(invite(live.id)).rejects.toThrow('others could practise with')
  await practise(false).throwOnError()
  await invite(live.id)
  expect((await practise(true)).error?.message).toContain('others could practise with')
})

it('shows the pictures of its own workspace, and no other stored file', async () => {
  // The path is also the text of the question, so a question whose picture was left out can still
  // be told apart.
  const picture = (image: string) => ({
    type: 'image_based',
    content: { text: image, image },
    options: [right('Cat'), wrong('Dog')],
  })
  const own = `${workspace_id}/examora/images/x/cat.png`
  // The first lies in the folder of another app. The second begins like an allowed path, but its
  // four steps up lead out of examora to that same file.
  const others = [`${workspace_id}/crewden/pay.pdf`, `${own}/../../../../crewden/pay.pdf`]
  const { id } = await assessment([own, ...others].map(picture))
  const questions = await begin((await invite(id)).token)
  // Whatever follows the question mark in an address is cut off before comparing.
  const images = questions.map(({ content }) => [content.text, content.image?.split('?')[0]])
  expect(Object.fromEntries(images)).toEqual({
    [own]: expect.stringContaining(own),
    [others[0]!]: undefined,
    [others[1]!]: undefined,
  })
})

it('shows the logo while that is wished for, and says what a picture shows', async () => {
  const question = { type: 'image_based', content: { text: 'What is it?', alt: 'Has whiskers' } }
  const { id } = await assessment([{ ...question, options: [right('Cat'), wrong('Dog')] }])
  const { token } = await invite(id)
  const logo = `${workspace_id}/examora/images/logo`
  // Changes the settings, then opens the test as the candidate would. The settings belong to the
  // workspace that all cases share, and stay changed afterwards.
  const logoWith = async (p_changes: object) => {
    await ann.client
      .rpc('examora_save_settings', { p_workspace_id: workspace_id, p_changes } as never)
      .throwOnError()
    return (await call({ action: 'open', token })).body.logo
  }
  // Each call sends only what changes, so the second still has the logo of the first. The third
  // turns showing it on again, so that only the path outside of examora can be why no logo
  // appears.
  expect(await logoWith({ logo })).toContain(logo)
  expect(await logoWith({ showLogo: false })).toBeUndefined()
  expect(await logoWith({ showLogo: true, logo: `${workspace_id}/crewden/pay` })).toBeUndefined()
  const [shown] = await begin(token)
  expect(shown?.content).toMatchObject({ alt: 'Has whiskers' })
})

it('leaves a question as a colleague wrote it where a saved test only names it', async () => {
  const { testId } = await assessment([choice, essay])
  const read = async () =>
    (
      await max.client
        .from('examora_questions')
        .select('id, content, explanation, examora_question_options(id)')
        .eq('test_id', testId)
        .order('position')
        .throwOnError()
    ).data
  const [first, second] = await read()
  // The questions come as bare ids and in reverse order. A missing field has to mean "leave as it
  // is", or content, explanation and options would be wiped.
  await max.client
    .rpc('examora_save_test', {
      p_workspace_id: workspace_id,
      p_test: {
        id: testId,
        title: 'Basics',
        settings: {},
        tags: [],
        passing_score: 70,
        duration_minutes: 5,
        category: 'custom',
        difficulty: 'expert',
      },
      p_questions: [{ id: second!.id }, { id: first!.id }],
    })
    .throwOnError()
  // Equal in every field that was read, with only the places exchanged.
  expect(await read()).toEqual([second, first])
})

it('saves a test although a colleague has deleted one of its questions meanwhile, or an answer to choose from', async () => {
  const { testId } = await assessment([choice, { ...choice, content: { text: 'Gone soon' } }])
  const stored = async () =>
    (
      await max.client
        .from('examora_questions')
        .select('id, content, examora_question_options(id, label, is_correct)')
        .eq('test_id', testId)
        .order('position')
        .throwOnError()
    ).data
  const [kept, gone] = await stored()
  const options = kept!.examora_question_options
  const five = options.find(({ label }) => label === '5')!
  await ann.client.from('examora_questions').delete().eq('id', gone!.id).throwOnError()
  // Leaves out "5", and saving this list deletes it, which stands for the colleague who removes an
  // answer.
  const without = { id: kept!.id, options: options.filter(({ id }) => id !== five.id) }
  const { data: test } = await max.client.from('examora_tests').select().eq('id', testId).single()
  const save = (p_questions: object[]) =>
    max.client.rpc('examora_save_test', {
      p_workspace_id: workspace_id,
      p_test: test as never,
      p_questions: p_questions as never,
    })
  await save([without]).throwOnError()
  // The list as somebody still has it on screen: "5" is in it and now ticked, although it is gone
  // from the database.
  const ticked = options.map((option) => ({ ...option, is_correct: option.id === five.id }))
  await save([{ id: kept!.id, options: ticked }, { id: gone!.id }]).throwOnError()
  // The deleted question doesn't come back, since only its id was sent. The deleted option does,
  // since its label came with it.
  const [question, ...others] = await stored()
  expect(others).toEqual([])
  const right = question!.examora_question_options.filter((option) => option.is_correct)
  expect(right.map(({ label }) => label)).toEqual(['5'])
  // Here something was changed on the question that is gone. Dropping that silently would lose
  // work, so the save is refused and names the question by what was sent as called.
  const changed = { id: gone!.id, points: 2, called: 'Gone soon?' }
  expect((await save([changed])).error?.message).toContain('“Gone soon?”')
  await save([{ id: kept!.id, points: 2 }]).throwOnError()
  // Points aren't among the fields read, so this shows that sending them alone touches neither
  // content nor options.
  expect(await stored()).toEqual([question])
})

it('invites nobody twice, nor to a question without a right answer', async () => {
  const { id, testId } = await assessment([choice])
  const first = await invite(id)
  const again = await max.client.rpc('examora_invite', {
    p_assessment_id: id,
    p_candidate_ids: [first.candidateId],
  })
  expect([first.count, again.data]).toEqual([1, 0])
  // Whoever has taken it knows its questions: a second try has to be wished for.
  await begin(first.token)
  await take(first.token, [], true)
  const asked = { p_assessment_id: id, p_candidate_ids: [first.candidateId] }
  // Both run at once, and the outcome doesn't hang on which comes first: without p_again the call
  // invites nobody in either order.
  const counts = [false, true].map(async (p_again) => {
    const { data } = await max.client.rpc('examora_invite', { ...asked, p_again }).throwOnError()
    return data
  })
  expect(await Promise.all(counts)).toEqual([0, 1])
  // Nor does the same test in another assessment come as a surprise to them.
  const { data: other } = await max.client
    .from('examora_assessments')
    .insert({ workspace_id, title: 'Second round', tests: [{ test_id: testId, weight: 1 }] })
    .select('id')
    .single()
    .throwOnError()
  // The later p_assessment_id replaces the one spread from asked. The test is the same, so the
  // candidate counts as having seen it.
  const elsewhere = await max.client.rpc('examora_invite', { ...asked, p_assessment_id: other.id })
  expect(elsewhere.data).toBe(0)
  // Has no options at all and so no key. The refusal quotes the text of the question, so that
  // whoever invites can find it.
  const open = { type: 'true_false', content: { text: 'The sky is blue' } }
  const unready = await assessment([open])
  await expect(invite(unready.id)).rejects.toThrow('“The sky is blue” has no right answer yet.')
})

it('shows nobody what is about themselves, and colleagues’ judgements after one’s own', async () => {
  const { id } = await assessment([choice])
  const { candidateId } = await invite(id)
  const card = { workspace_id, candidate_id: candidateId, recommendation: 'hire' }
  await ann.client.from('examora_scorecards').insert(card).throwOnError()
  const cards = async () =>
    (await max.client.from('examora_scorecards').select('id').eq('candidate_id', candidateId)).data
  // One card exists, but max hasn't written one yet and sees none. After writing, both show: 2.
  expect(await cards()).toHaveLength(0)
  await max.client.from('examora_scorecards').insert(card).throwOnError()
  expect(await cards()).toHaveLength(2)

  const note = { workspace_id, candidate_id: candidateId, content: 'Too quiet' }
  await ann.client.from('examora_candidate_notes').insert(note).throwOnError()
  const seen = async () =>
    (await max.client.from('examora_candidate_notes').select('id').eq('candidate_id', candidateId))
      .data?.length
  expect(await seen()).toBe(1)
  // Whoever takes back their own words leaves those that others wrote about them.
  const mine = { ...note, content: 'I thought so' }
  const { data: said } = await max.client
    .from('examora_candidate_notes')
    .insert(mine)
    .select('id')
    .single()
    .throwOnError()
  const reply = { ...note, content: 'Why?', parent_note_id: said.id }
  await ann.client.from('examora_candidate_notes').insert(reply).throwOnError()
  await max.client.from('examora_candidate_notes').delete().eq('id', said.id).throwOnError()
  // What remains is "Too quiet" and the reply "Why?", which outlives the note that it answered.
  expect(await seen()).toBe(2)
  // The candidate was hired, and became a manager of the team.
  await backend.service
    .from('examora_candidates')
    .update({ email: max.email })
    .eq('id', candidateId)
    .throwOnError()
  // The address is all that links the candidate to max. Once it matches, notes and cards are
  // hidden, even the card that max wrote.
  expect([await seen(), await cards()]).toEqual([0, []])
  const again = await max.client.rpc('examora_score_again', { p_assessment_id: id })
  expect(again.error?.message).toContain('You have taken this test yourself.')
})

it('notes who took data out of the system, and what an admin changed for everybody', async () => {
  const exported = (client: TestUser['client'], p_what = 'results') =>
    client.rpc('examora_exported', { p_workspace_id: workspace_id, p_what, p_count: 300 })
  // Two different refusals: rev lacks the right, while max has it but names a kind of export that
  // isn't accepted.
  expect((await exported(rev.client)).error?.code).toBe('42501')
  expect((await exported(max.client, 'tests')).error?.code).toBe('PT422')
  await exported(max.client).throwOnError()
  const p_changes = { retentionDays: 30, reminderDays: 3 }
  await ann.client
    .rpc('examora_save_settings', { p_workspace_id: workspace_id, p_changes })
    .throwOnError()
  const { data } = await max.client
    .rpc('examora_log', {
      p_workspace_id: workspace_id,
      p_kinds: ['examora_settings exported', 'examora_settings changed'],
      p_most: 2,
    })
    .throwOnError()
  // Newest first, so the change of settings comes before the export made earlier. The limit of 2
  // keeps out older changes by other cases. Both settings were sent, but only retentionDays may
  // appear in the entry.
  expect(data.map(({ actor_id, details }) => [actor_id, details])).toEqual([
    [ann.id, { changes: { retentionDays: { from: 365, to: 30 } } }],
    [max.id, { what: 'results', count: 300 }],
  ])
})

it('shows in the log what the rules of each record let somebody read, and no more', async () => {
  const person = { workspace_id, name: 'Short Stay', email: 'short@example.com' }
  // Creates and deletes a candidate, so that the history also holds entries about a record that no
  // longer exists.
  await ann.client.from('examora_candidates').insert(person).throwOnError()
  await ann.client.from('examora_candidates').delete().eq('email', person.email).throwOnError()
  const seen = await Promise.all(
    [ann, max, rev, vic].map(async ({ client }) => {
      const log = client.rpc('examora_log', { p_workspace_id: workspace_id, p_most: 1000 })
      const rules = client.from('history').select().eq('app', 'examora').order('id')
      const [{ data }, expected] = await Promise.all([log.throwOnError(), rules.throwOnError()])
      // What each user can read of the history table directly is the measure for the log. The log
      // runs from new to old and the table is sorted by rising id, so one of them is turned round.
      expect(data.toReversed()).toEqual(expected.data)
      return data.length
    }),
  )
  // Guards the comparison above: if everybody saw the same, or nothing, it would pass without
  // proving anything.
  expect(new Set(seen).size).toBeGreaterThan(2)
  const hits = { p_workspace_id: workspace_id, p_search: 'former cand' }
  expect((await ann.client.rpc('examora_log', hits).throwOnError()).data).not.toEqual([])
  // In a LIKE pattern the underscore matches any sign, so "_ormer" would find "former" if the
  // search weren't taken literally.
  const none = { ...hits, p_search: '_ormer' }
  expect((await ann.client.rpc('examora_log', none).throwOnError()).data).toEqual([])
})

it('asks only what the test’s own team has written, whoever knows its id', async () => {
  const { id, testId } = await assessment([choice])
  // A candidate reads the ids of the tests in what the page gets.
  const outsider = await backend.user('outsider')
  const elsewhere = await backend.workspace(outsider)
  // The workspace is the outsider's own, where they may write, and only the test belongs to
  // somebody else.
  const question = {
    workspace_id: elsewhere,
    test_id: testId,
    type: 'open_ended',
    content: { text: 'Mine' },
    points: 1000,
  }
  const added = await outsider.client.from('examora_questions').insert(question)
  // The code of Postgres for a broken foreign key: the row is refused because test and workspace
  // don't belong together.
  expect(added.error?.code).toBe('23503')
  const { token } = await invite(id)
  expect((await begin(token)).map(({ content }) => content.text)).toEqual([choice.content.text])
})

it('stores what was pasted without the signs that no database keeps', async () => {
  const { id } = await assessment([essay])
  const { id: invitation, token } = await invite(id)
  const [question] = await begin(token)
  // Holds a NUL, which Postgres can't keep in text, and half of a surrogate pair, which has no
  // valid UTF-8. The first is dropped and the second becomes U+FFFD, so the answer is stored and
  // not lost over one sign.
  const answers = [entry(question!.id, 'So\0 \ud83d')]
  const taken = await call({ action: 'take', token, isFinal: false, answers })
  expect(taken.status).toBe(200)
  const stored = backend.service.from('examora_responses').select('answer')
  expect((await stored.eq('invitation_id', invitation)).data).toEqual([{ answer: 'So \ufffd' }])
  // A token is not mended like an answer: with such a sign in it the call is refused as a bad
  // request.
  const elsewhere = await call({ action: 'open', token: '\ud83d' })
  expect(elsewhere.status).toBe(400)
})
