// Runs commands/<name>.ts, and first installs the packages if they are missing or outdated. So this file is plain
// JavaScript and uses no package itself.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const [name, ...args] = process.argv.slice(2)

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
  // Includes development packages, because the build tools are among them, and production builds the pages too.
  const install = spawnSync('npm', ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
  })
  if (install.status !== 0) process.exit(install.status ?? 1)
  writeFileSync(marker, wanted)
}

// Most objects live no longer than a request. With more memory for new objects, fewer are copied before they can be
// freed.
const flags = ['--max-semi-space-size=64', '--import', 'tsx']
const child = spawn(process.execPath, [...flags, `${root}commands/${name}.ts`, ...args], {
  cwd: root,
  stdio: 'inherit',
})
// Passes signals on, and ends once the command has shut down. Ctrl-C signals the whole process group, so the command
// gets it twice. A command that cleans up must therefore ignore the second signal.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)))
