/** Run by `checkBundles.ts` in Deno: loads every function of a folder, and serves none. */
const [folder] = Deno.args
const names = [...Deno.readDirSync(folder)]
  .filter(({ isDirectory, name }) => isDirectory && !name.startsWith('_'))
  .map(({ name }) => name)
let served = 0
Deno.serve = () => {
  served += 1
}
for (const name of names.sort()) {
  try {
    await import(`file://${folder}/${name}/index.ts`)
  } catch (error) {
    console.error(`${name} doesn't load: ${error}`)
  }
}
console.log(`${served} of ${names.length} functions load`)
Deno.exit(served === names.length ? 0 : 1)
