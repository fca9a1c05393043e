import { expect, it } from 'vitest'
import { workTime } from '../../../../tests/ground/workTime.ts'
import { codeLanguageAliases, grammarOf, languageAfter } from './codeLanguages.ts'
import { colourCode, loadGrammar } from './colourCode.ts'
import { detectCodeLanguage } from './detectCodeLanguage.ts'

it.each([
  [' \n\t', 'plaintext'],
  ['#!/usr/bin/env node\nimport x', 'javascript'],
  ['#!/bin/sh\nconst = 1', 'bash'],
  ['<p><SPAN class="a">x</SPAN></p>', 'html'],
  ['<?xml version="1.0"?><a/>', 'xml'],
  ['{"shares": 12}', 'json'],
  ['{shares: 12}', 'plaintext'],
  ['let total: number = 1', 'typescript'],
  ['const total = 1', 'javascript'],
  ['const total\n= 1', 'plaintext'],
  ["import React from 'react'", 'python'],
  ['def total(a):\n    return a', 'python'],
  ['fn main() {\n  println!("{}", mut_value);\n  mut x;\n}', 'rust'],
  ['package main\n\nfunc main() {}', 'go'],
  ['public class Grant {}', 'java'],
  ['using System;\npublic class Grant {}', 'csharp'],
  ['SELECT * FROM grants', 'sql'],
  ['.grant-row { color: red; }', 'css'],
  ['  sudo reboot', 'bash'],
  ['name: Halden\nshares: 12', 'yaml'],
  ['{\nname: Halden\nshares: 12\n}', 'plaintext'],
  ['FROM node:24\nRUN npm ci', 'dockerfile'],
  ['# Goals\n- Ship', 'markdown'],
  ['Just some words.', 'plaintext'],
])('takes %j for %s', (code, language) => {
  expect(detectCodeLanguage(code)).toBe(language)
})

it('reads long hostile code without a pause', () => {
  const start = workTime()
  for (const piece of ['let ', 'a{b:', '\n\n', 'type a ', '#! ', '- ']) {
    detectCodeLanguage(`x${piece.repeat(50_000)}x`)
  }
  expect(workTime() - start).toBeLessThan(3000)
})

it('has a grammar for every name of a language', async () => {
  expect(Object.keys(codeLanguageAliases)).toHaveLength(83)
  const grammars = new Set(Object.values(codeLanguageAliases))
  expect(grammars.size).toBe(45)
  for (const grammar of grammars) {
    await loadGrammar(grammar)
    expect(colourCode('a = "b"', grammar), grammar).toBeDefined()
  }
  expect(['dockerfile', 'HTML', 'constructor', 'brainf'].map(grammarOf)).toEqual([
    'docker',
    'markup',
    'plaintext',
    'plaintext',
  ])
  const code = 'const a = f(b, 1)'
  const parts = colourCode(code, 'javascript')!
  expect(parts.map(({ from, to }) => code.slice(from, to))).toContain('const')
  expect(parts.find(({ className }) => className.includes('number'))).toMatchObject({
    from: 15,
    to: 16,
  })
})

it.each([
  ['a guess follows the code', { language: 'javascript' }, 'const a = 1', 'select a', 'sql'],
  ['what a file named stays', { language: 'rs' }, 'const a = 1', 'select a', 'rs'],
  [
    'what somebody chose stays',
    { language: 'plaintext', languageLocked: true },
    '',
    'select a',
    'plaintext',
  ],
])('names the language of edited code: %s', (_, attributes, before, after, language) => {
  expect(languageAfter(attributes, before, after)).toBe(language)
})
