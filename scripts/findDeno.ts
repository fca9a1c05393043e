import { execFileSync } from 'node:child_process'

/** The program that runs functions as hosted projects do. */
export function findDeno(): string {
  const tool = ['exec', '--yes', '--package=deno@2.9.6', '--', 'deno']
  const options = { encoding: 'utf8', shell: process.platform === 'win32' } as const
  return execFileSync('npm', [...tool, 'eval', 'console.log(Deno.execPath())'], options).trim()
}
