/*
 * Asks what is needed to bring files in, then imports them one after the other. `workOnFile` looks
 * at each file first, and its findings, the project and the user's settings give the defaults for
 * languages and former versions, which a choice by hand overrides. Submitting makes a project if
 * none was given, imports the readable files in turn and opens the editor or the project. The refs
 * `made` and `added` outlast a failed submit, so a second try goes on where the first one stopped.
 */
import { useQueries } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type CsvColumns, guessColumns } from '#lib/localisation/csvFile.ts'
import { getLanguage, getLanguageName, languageCode } from '#lib/localisation/languages.ts'
import { LanguageChoice } from '../parts/LanguageChoice.tsx'
import { languageOptions } from '../parts/LanguageName.tsx'
import { type SourceFile, files as sourceFiles, translations } from '../records/files.ts'
import { clearProject, type Project, projects } from '../records/projects.ts'
import { keptSegments } from '../records/segments.ts'
import { useUserSettings } from '../settings/userSettings.ts'
import { type FileLook, workOnFile } from './fileWork.ts'
import { isNewerVersion } from './formerTexts.ts'
import { importFile } from './importFile.ts'

interface ImportDialogProps {
  workspaceId: string
  files: readonly File[]
  /** Without one, the files make a project of their own. */
  project?: Project
  onClose: () => void
}

/** What is asked of a file that doesn't say it by itself. */
interface Choices {
  /**
   * Unset until a column is picked by hand. Until then the guessed columns are only displayed, and
   * the file work is told nothing about them.
   */
  columns?: CsvColumns
  /**
   * The language of the translations that the file brings along. Unset means the first target
   * language, whichever that is when submitting.
   */
  own?: string
  /** The file whose newer version it is; empty for none. */
  formerId?: string
}

/** Brings files in: what they hold is shown at once, and little is asked. */
export function ImportDialog({ workspaceId, files, project, onClose }: ImportDialogProps) {
  const { open } = useFrame()
  const { settings } = useUserSettings()
  const [name, setName] = useState(() => nameFor(files[0]!))
  const [chosenSource, setSource] = useState(project?.source_language)
  // Undefined means untouched, so the targets keep following what the looks find. An empty list
  // left by the user is kept as it is, and blocks the submit.
  const [chosenTargets, setTargets] = useState<readonly string[]>()
  // Runs parallel to `files` by index, as `looks` and `versions` do, so the files must keep their
  // order and number while the dialog is open.
  const [choices, setChoices] = useState<readonly Choices[]>(files.map(() => ({})))
  const [progress, setProgress] = useState<number>()
  const made = useRef<Project>(undefined)
  /** What is in already when a later one fails: a second try adds only the rest. */
  const added = useRef(new Map<File, string>())
  // The chosen columns are part of the key, so another column means another look at the file. The
  // file itself can't be a key, so its name, size and time of change stand for it.
  const looks = useQueries({
    queries: files.map((file, i) => ({
      queryKey: [
        'versalo-look',
        file.name,
        file.size,
        file.lastModified,
        choices[i]!.columns ?? null,
      ],
      queryFn: () => workOnFile('look', { file, options: optionsOf(choices[i]!) }),
      retry: false,
      staleTime: Number.POSITIVE_INFINITY,
    })),
  })
  // An entry is undefined while its look is running or after it failed, hence the `?.` wherever
  // one is read.
  const found = looks.map(({ data }) => data)
  // Only the first file has a say in the source language. A choice by hand or the project's
  // language goes before it.
  const source = chosenSource ?? found[0]?.sourceLanguage ?? settings.default_source_language
  // A look's list of `languages` goes before its single `targetLanguage`, and one with neither
  // adds nothing. With the source 'en', the finds ['en', 'de'] and 'de' come to ['de'].
  const named = [
    ...new Set(found.flatMap((look) => look?.languages ?? look?.targetLanguage ?? [])),
  ].filter((code) => code !== source)
  const { rows: allFiles } = sourceFiles.useList(project?.workspace_id)
  const earlier = allFiles.filter(({ project_id }) => project_id === project?.id)
  const { rows: allTranslations } = translations.useList(project?.workspace_id)
  const versions = useQueries({
    queries: files.map((file, i) => {
      // Among several files of the same name, the last in the list is taken as the former one.
      const former = earlier.findLast(({ original_name }) => original_name === file.name)
      // One translation of the former file is enough, since only the source texts are compared.
      const place = allTranslations.find(({ file_id }) => file_id === former?.id)
      const sources = found[i]?.sources
      return {
        queryKey: ['versalo-version', place?.id ?? null, file.name, file.lastModified],
        enabled: Boolean(place && sources),
        // Runs only when `enabled` has seen both a translation and the sources, which the `!`
        // marks below rely on.
        queryFn: async () => {
          const { rows } = await keptSegments.readFirst!(place!.id)
          const before = rows.map(({ source_text }) => source_text)
          // A query may not yield undefined, so "no former version" is told by an empty string.
          return isNewerVersion(sources!, before) ? former!.id : ''
        },
      }
    }),
  })
  // `??` lets an empty string through, so "A file of its own" picked by hand holds against a
  // former version that was found.
  const formerOf = (i: number) => choices[i]!.formerId ?? versions[i]!.data ?? ''
  // A newer version goes on in the languages that its file has by now.
  const ofFormer = allTranslations.filter(
    ({ file_id }) => files.length === 1 && file_id === formerOf(0),
  )
  // The first of these that is there wins: the choice by hand, the former file's languages, the
  // project's, those the files name, the user's default. In a new project with the source 'en' and
  // the default target 'en', nothing is left, and the user has to pick one.
  const targets =
    chosenTargets ??
    (ofFormer.length ? ofFormer.map(({ language }) => language) : project?.target_languages) ??
    (named.length ? named : [settings.default_target_language]).filter((code) => code !== source)
  // One that can't be read doesn't keep the others out.
  const readable = files.filter((_, i) => (found[i]?.count ?? 0) > 0)
  // Waits for both rounds, as the second decides `formerId` and with it the targets. A disabled
  // query stays pending for good, so the versions are asked for `isFetching` instead.
  const isReady =
    readable.length > 0 &&
    looks.every(({ isPending }) => !isPending) &&
    versions.every(({ isFetching }) => !isFetching)
  // Merges into the choices of one file: new columns leave its `own` and `formerId` as they were.
  const choose = (i: number, choice: Choices) =>
    setChoices(choices.map((each, at) => (at === i ? { ...each, ...choice } : each)))

  return (
    <FormDialog
      title={files.length === 1 ? 'Translate a file' : `Translate ${files.length} files`}
      submitLabel={files.length === 1 ? 'Begin' : 'Add files'}
      canSubmit={isReady && targets.length > 0}
      onClose={onClose}
      onSubmit={async () => {
        if (!project && !name.trim()) return { name: 'Give it a name.' }
        // A second try goes on in the project of the first.
        made.current ??=
          project ??
          (await projects.add({
            workspace_id: workspaceId,
            name: name.trim(),
            source_language: source,
            target_languages: [...targets],
          }))
        // Kept apart from the ref, which the error handling below may empty while the project's id
        // is still needed.
        const place = made.current
        // Goes over all files and not just the readable ones, so that `i` also fits `found` and
        // `choices`.
        for (const [i, file] of files.entries()) {
          if (!readable.includes(file) || added.current.has(file)) continue
          // Given only for a file that has translations.
          const own = found[i]!.hasTranslations ? (choices[i]!.own ?? targets[0]) : undefined
          const wanted = {
            file,
            options: { ...optionsOf(choices[i]!), own },
            languages: targets,
            formerId: formerOf(i) || undefined,
          }
          // `share` runs from 0 to 1 within one file. Halfway through the second of four files, (1
          // + 0.5) / 4 gives 37.5. Files that are passed over count as done once a later one
          // reports.
          const { fileId } = await importFile(place, wanted, (share) =>
            setProgress(((i + share) / files.length) * 100),
          ).catch(async (error) => {
            // A project that got nothing isn't left behind.
            const isEmpty = !project && added.current.size === 0
            // The ref is emptied only if the project was really cleared. Otherwise the next try
            // uses the same project again and doesn't make a second one.
            if (isEmpty && (await clearProject(place.id))) made.current = undefined
            throw error
          })
          // Noted right after each success, so a failure further on can't bring this file in
          // twice.
          added.current.set(file, fileId)
        }
        // A map keeps the order of insertion, so this is the first file that went in, even if that
        // was in an earlier try.
        const [first] = added.current.values()
        // The editor shows a single translation, so several files, or none that went in, lead to
        // the project.
        if (!first || readable.length > 1) return open(`projects/${place.id}`)
        const ids = dataOf(
          await supabase.from('versalo_translations').select('id, language').eq('file_id', first),
        )
        if (!ids?.length) return open(`projects/${place.id}`)
        // Prefers the translation into the first target language, and takes the first row if there
        // is none.
        open(`editor/${(ids.find(({ language }) => language === targets[0]) ?? ids[0]!).id}`)
      }}
    >
      {!project && (
        <Field label="Project" name="name" className="col-span-2">
          <Input dir="auto" maxLength={300} value={name} onValueChange={setName} />
        </Field>
      )}
      <Field label="Translate from" className="col-span-2">
        <Combobox options={languageOptions} value={source} onValueChange={setSource} />
      </Field>
      <Field label="Translate into" className="col-span-2">
        <LanguageChoice value={targets} onValueChange={setTargets} without={source} />
      </Field>
      <ul className="col-span-2 flex flex-col gap-3">
        {files.map((file, i) => (
          <FileFound
            key={`${file.name} ${file.lastModified}`}
            file={file}
            look={found[i]}
            error={looks[i]!.error}
            choices={choices[i]!}
            targets={targets}
            earlier={earlier}
            formerId={formerOf(i)}
            onChoose={(choice) => choose(i, choice)}
          />
        ))}
      </ul>
      {progress !== undefined && <Progress value={progress} label="Added" className="col-span-2" />}
    </FormDialog>
  )
}

/** Many programs call their texts by the language alone. */
function nameFor(file: File): string {
  // Cuts off just the last ending: 'app.de.json' becomes 'app.de', while 'de.json' becomes 'de',
  // which is a language and so gives 'Texts of de.json'.
  const name = file.name.replace(/\.[^.]*$/, '')
  return getLanguage(languageCode(name)) ? `Texts of ${file.name}` : name
}

/**
 * The look and the import both get their columns from here, so they read the file in the same way.
 */
const optionsOf = ({ columns }: Choices) => (columns ? { columns } : undefined)

interface FileFoundProps {
  file: File
  look: FileLook | undefined
  error: Error | null
  choices: Choices
  targets: readonly string[]
  /** What is in the project already. */
  earlier: readonly SourceFile[]
  formerId: string
  onChoose: (choice: Choices) => void
}

/**
 * Keeps no state of its own: it shows what the dialog worked out and hands each choice back
 * through `onChoose`. Which questions appear depends on the look, such as columns for a table, or
 * the language of translations that don't tell it.
 */
function FileFound({
  file,
  look,
  error,
  choices,
  targets,
  earlier,
  formerId,
  onChoose,
}: FileFoundProps) {
  // A pick sends the whole pair, so the guess for the other column becomes fixed with it. From a
  // guess of source 0 and target 1, picking source 2 sends source 2 and target 1.
  const columns = choices.columns ?? guessColumns(look?.columns ?? [])
  // The value is the column's index, so two columns with the same heading stay apart. An empty
  // heading at index 2 reads 'Column 3'. Without columns this is undefined, and both selects are
  // left out.
  const options = look?.columns?.map((text, i) => ({
    value: String(i),
    label: text || `Column ${i + 1}`,
  }))
  return (
    <li className="flex flex-col gap-2 rounded-md border p-3">
      <div className="flex items-baseline justify-between gap-3">
        <span className="truncate font-medium">{file.name}</span>
        <span className="shrink-0 text-muted-foreground">
          {look ? counted(look.count, 'text') : error ? '' : 'Reading…'}
        </span>
      </div>
      {error && (
        <p role="alert" className="text-destructive">
          {error.message}
        </p>
      )}
      {look?.count === 0 && (
        <p role="alert" className="text-destructive">
          No translatable segments found in this file
        </p>
      )}
      {look && look.count > 0 && earlier.length > 0 && (
        <Field
          label="It is"
          help={
            formerId
              ? 'What was translated here stays with the same texts. Changed texts keep theirs as a draft, and the memory keeps those of texts that are gone.'
              : undefined
          }
        >
          <Select
            size="sm"
            options={[
              { value: '', label: 'A file of its own' },
              ...earlier.map(({ id, original_name }) => ({
                value: id,
                label: `The newer version of ${original_name}`,
              })),
            ]}
            value={formerId}
            onValueChange={(value) => onChoose({ formerId: value ?? '' })}
          />
        </Field>
      )}
      {options && (
        <div className="grid grid-cols-2 gap-3">
          <Field label="Texts stand in">
            <Select
              size="sm"
              options={options}
              value={String(columns.source)}
              onValueChange={(value) =>
                onChoose({ columns: { ...columns, source: Number(value) } })
              }
            />
          </Field>
          <Field
            label="Translations go into"
            help={look?.languages && 'Each language goes into its own column.'}
          >
            <Select
              size="sm"
              options={[...options, { value: '', label: 'A new column' }]}
              value={columns.target === undefined ? '' : String(columns.target)}
              onValueChange={(value) =>
                onChoose({ columns: { ...columns, target: value ? Number(value) : undefined } })
              }
            />
          </Field>
        </div>
      )}
      {look?.hasTranslations && !look.targetLanguage && targets.length > 1 && (
        <Field label="It brings translations along. In which language?">
          <Select
            size="sm"
            options={targets.map((code) => ({ value: code, label: getLanguageName(code) }))}
            value={choices.own ?? targets[0]!}
            onValueChange={(own) => onChoose({ own })}
          />
        </Field>
      )}
      {look && look.texts.length > 0 && (
        <ul className="text-muted-foreground text-xs">
          {look.texts.slice(0, 3).map(({ source_text, target_text }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a file may hold the same words twice
            <li key={i} className="truncate">
              {source_text}
              {target_text && ` → ${target_text}`}
            </li>
          ))}
        </ul>
      )}
    </li>
  )
}
