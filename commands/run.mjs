// Runs commands/<name>.ts on a machine where nothing was installed yet: brings the packages first.
// Plain JavaScript without packages, because it is what brings them.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const [name, ...words] = process.argv.slice(2)

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Node.js 20.19 or newer is needed; this is ${process.versions.node}.`)
  process.exit(1)
}

const wanted = createHash('sha256')
  .update(readFileSync(`${root}package-lock.json`))
  .digest('hex')
const marker = `${root}node_modules/.installed`
if (!existsSync(marker) || readFileSync(marker, 'utf8') !== wanted) {
  console.log('Installing packages …')
  // Build tools are among the development packages, and a production start builds the pages too.
  const install = spawnSync('npm', ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
  })
  if (install.status !== 0) process.exit(install.status ?? 1)
  writeFileSync(marker, wanted)
}

// What a request needs is gone when it is answered: with more room for the new, little of it is ever copied.
const flags = ['--max-semi-space-size=64', '--import', 'tsx']
const child = spawn(process.execPath, [...flags, `${root}commands/${name}.ts`, ...words], {
  cwd: root,
  stdio: 'inherit',
})
// The child ends in order, and this process with it. A signal to the whole group reaches it twice: by itself, and
// from here. A command that has something to put away takes the second one as the first.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)))
