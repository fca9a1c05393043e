import { globSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

const schemas = join(import.meta.dirname, '../supabase/schemas')

/** How the tables of an app begin that don't bear its name. */
const otherNames = ['ledgra_', 'page', 'database', 'notion_']
const allowed = [
  // The addresses to which no app may write. Marketing shows them, and gave the list its name.
  'public.heraldo_suppressions',
  // Asked for each row that brings a day of its own, which a question to all apps would slow down.
  'app.is_new_company',
]

/** Where the functions of the core name tables or functions of an app, which may lean on them, but not they on it. */
export async function namesOfApps(): Promise<string[]> {
  const files = await Promise.all(
    globSync('*/*.sql', { cwd: schemas })
      .sort()
      .map(async (file) => {
        const text = await readFile(join(schemas, file), 'utf8')
        return { file, folder: dirname(file), text: text.replaceAll(/--.*/g, '') }
      }),
  )
  const apps = files.filter(({ folder }) => folder !== 'core')
  const beginnings = [...new Set(apps.map(({ folder }) => `${basename(folder)}_`)), ...otherNames]
  const ofApp = new RegExp(`^public\\.(${beginnings.join('|')})`)
  const functions = new Set(
    apps.flatMap(({ text }) =>
      [...text.matchAll(/^create or replace function (\w+\.\w+)/gm)].map(([, name]) => name!),
    ),
  )
  const found = files
    .filter(({ folder }) => folder === 'core')
    .flatMap(({ file, text }) =>
      [...text.matchAll(/\b(?:app|public)\.\w+/g)]
        .filter(([name]) => (ofApp.test(name) || functions.has(name)) && !allowed.includes(name))
        .map(([name]) => `${file}: ${name}`),
    )
  return [...new Set(found)]
}
