/*
 * Builds the paper that the previews show, from an assessment, its tests and their questions. The
 * assessment is read first because it names the tests. Each test then becomes a section whose
 * questions are cut down to what a candidate may see, with stored pictures turned into signed
 * addresses. A fixed sample of the same shape serves where no assessment is chosen.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { getCachedSignedUrl } from '#core/files/signedUrls.ts'
import { readObject, readText } from '#lib/read.ts'
import type { Paper, PaperQuestion } from '../quiz/paper.ts'
import { partsOf } from '../records/assessments.ts'
import { type AssessmentQuestion, readQuestions } from '../records/tests.ts'

/**
 * Types that are not listed here are judged by their options: with any they are a "choice",
 * without they are "written".
 */
const kinds: Record<string, PaperQuestion['kind']> = {
  numeric: 'number',
  matrix: 'matrix',
  ranking: 'ranking',
  likert: 'scale',
  open_ended: 'written',
  code: 'written',
}

/** Whoever looks at the preview sees the pictures, too. */
async function pictureOf({ workspace_id, content }: AssessmentQuestion) {
  // Storage wants only the part of the path after "/examora/", so "x/examora/pics/a.png" gives
  // "pics/a.png". A path without that part gives undefined, and no address is asked for.
  const key = readText(readObject(content).image, '').split('/examora/')[1]
  return key ? getCachedSignedUrl('examora', workspace_id, key, 6 * 3600) : undefined
}

/**
 * Options are rebuilt with id and label alone, which keeps is_correct out of the paper. All that
 * remains of it is isMultiple: two correct options make it true, one or none false. A ranking
 * stored as c, a, b is shown as a, b, c; for other types the comparison gives 0, and the stable
 * sort keeps their order.
 */
const shown = (
  { id, type, content, points, options }: AssessmentQuestion,
  image: string | undefined,
): PaperQuestion => ({
  id,
  type,
  kind: kinds[type] ?? (options.length > 0 ? 'choice' : 'written'),
  points: type === 'likert' ? 0 : points,
  isMultiple: options.filter(({ is_correct }) => is_correct).length > 1,
  content: {
    ...readObject(content),
    image,
    text: readText(readObject(content).text, ''),
  },
  options: options
    .map(({ id: option, label }) => ({ id: option, label }))
    // The stored order of a ranking is its solution.
    .sort((a, b) => (type === 'ranking' ? a.id.localeCompare(b.id) : 0)),
})

/** An assessment as candidates would get it now, test by test, for the team's own look. */
export const useExamoraTestTaking = (assessmentId: string | undefined) =>
  useQuery(
    tableQuery({
      key: ['examora-test-taking', assessmentId ?? null],
      tables: ['examora_assessments', 'examora_tests', 'examora_questions'],
      enabled: Boolean(assessmentId),
      read: async () => {
        // The query asks for exactly one row, and all that follows depends on it.
        const assessment = dataOf(
          await supabase
            .from('examora_assessments')
            .select('*')
            .eq('id', assessmentId ?? '')
            .single(),
        )!
        // The order of these ids is the order of the sections.
        const ids = partsOf(assessment).map(({ test_id }) => test_id)
        // The rows may come back in any order, so they are looked up by id below and not used as
        // they come.
        const tests = dataOf(await supabase.from('examora_tests').select('*').in('id', ids)) ?? []
        // The tests' questions are read side by side, and Promise.all still returns the sections
        // in the order of the ids.
        const sections = await Promise.all(
          ids.flatMap((id) => {
            const test = tests.find((each) => each.id === id)
            // A part whose test was not found adds no section, and the rest of the paper is still
            // built.
            if (!test) return []
            const { title } = test
            return readQuestions({ testId: id }).then(async (questions) => ({
              id,
              title,
              questions: await Promise.all(
                questions.map(async (question) => shown(question, await pictureOf(question))),
              ),
            }))
          }),
        )
        // The assessment's own limit wins, even one of 0, because only null or undefined falls
        // through. Without a limit, tests of 20 and 30 minutes make 50.
        const minutes =
          assessment.time_limit ?? tests.reduce((total, test) => total + test.duration_minutes, 0)
        const paper: Paper = { minutes, sections }
        return { assessment, paper }
      },
    }),
  )

/**
 * Its type also serves as the props of the component that runs the preview, so a change of shape
 * here reaches real assessments, too.
 */
export const samplePreviewAssessment: { title: string; company: string; paper: Paper } = {
  title: 'Sample Assessment Preview',
  company:
    'This is a preview assessment. Create a real assessment from the Assessments tab to see your own questions here.',
  paper: {
    minutes: 30,
    sections: [
      {
        id: 'sample',
        title: 'Sample',
        questions: [
          {
            id: 'fq1',
            type: 'multiple_choice',
            kind: 'choice',
            points: 5,
            isMultiple: false,
            content: { text: 'Which of these is a prime number?' },
            options: [
              { id: 'a', label: '21' },
              { id: 'b', label: '27' },
              { id: 'c', label: '31' },
              { id: 'd', label: '33' },
            ],
          },
          {
            id: 'fq2',
            type: 'true_false',
            kind: 'choice',
            points: 3,
            isMultiple: false,
            content: { text: 'Water boils at a lower temperature on a high mountain.' },
            options: [
              { id: 'true', label: 'True' },
              { id: 'false', label: 'False' },
            ],
          },
          {
            id: 'fq3',
            type: 'numeric',
            kind: 'number',
            points: 5,
            isMultiple: false,
            content: { text: 'What is 15% of 80?' },
            options: [],
          },
        ],
      },
    ],
  },
}
