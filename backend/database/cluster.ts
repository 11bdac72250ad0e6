/**
 * A PostgreSQL server of our own, for those who did not name one in DATABASE_URL: kept in the data
 * folder, on a free port, owned by an ordinary user even when root starts it.
 */
import { execFile } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { appendFile, chmod, chown, mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)

export interface Cluster {
  /** Address of the server, with the rights to create databases and roles. */
  url: string
  stop(): Promise<void>
}

/** What a later start, and `npm run psql`, need to know of the server in a data folder. */
export interface ClusterRecord {
  folder: string
  port: number
  password: string
}

const DATABASE = 'coaching'

/** The server in this data folder: made when there is none, started when it does not run. */
export async function localCluster(dataDir: string): Promise<Cluster> {
  const recordFile = join(dataDir, 'postgres.json')
  let record: ClusterRecord
  if (existsSync(recordFile)) {
    record = JSON.parse(await readFile(recordFile, 'utf8'))
  } else {
    const folder = await reachableFolder(resolve(dataDir, 'postgres'))
    await rm(folder, { recursive: true, force: true }) // left by a first start that did not end
    record = { folder, port: 0, password: randomBytes(18).toString('base64url') }
    await create(record, (await hasCron()) ? cronSettings : '')
    await writeFile(recordFile, JSON.stringify(record), { mode: 0o600 })
  }
  if (!(await isRunning(record.folder))) {
    record.port = await freePort(record.port)
    await writeFile(recordFile, JSON.stringify(record), { mode: 0o600 })
    await start(record)
  }
  const server = clusterUrl(record, 'postgres')
  const { default: postgres } = await import('postgres')
  const sql = postgres(server, { max: 1 })
  try {
    const found = await sql`select from pg_database where datname = ${DATABASE}`
    if (!found.length) await sql`create database ${sql(DATABASE)}`
  } finally {
    await sql.end()
  }
  return { url: clusterUrl(record, DATABASE), stop: () => stop(record.folder) }
}

/** A server for one test run: nothing of it is left afterwards. */
export async function temporaryCluster(): Promise<Cluster & { restart(): Promise<void> }> {
  const parent = await mkdtemp(join(tmpdir(), 'coaching-test-'))
  await chmod(parent, 0o755)
  const record = {
    folder: join(parent, 'postgres'),
    port: await freePort(),
    password: randomBytes(18).toString('base64url'),
  }
  await create(
    record,
    'fsync = off\nsynchronous_commit = off\nfull_page_writes = off\nmax_connections = 300\n',
  )
  await start(record)
  return {
    url: clusterUrl(record, 'postgres'),
    async restart() {
      await stop(record.folder)
      await start(record)
    },
    async stop() {
      await stop(record.folder)
      await rm(parent, { recursive: true, force: true })
    },
  }
}

export const clusterUrl = (record: ClusterRecord, database = DATABASE) =>
  `postgres://postgres:${record.password}@127.0.0.1:${record.port}/${database}`

/** The same server, another database. */
export function withDatabase(url: string, name: string): string {
  const address = new URL(url)
  address.pathname = `/${name}`
  return address.href
}

const cronSettings = `shared_preload_libraries = 'pg_cron'
cron.database_name = '${DATABASE}'
cron.use_background_workers = on
cron.timezone = 'UTC'
`

async function create(record: ClusterRecord, settings: string) {
  const user = await ordinaryUser()
  await mkdir(dirname(record.folder), { recursive: true }) // must let the server's user through
  await mkdir(record.folder, { recursive: true, mode: 0o700 })
  const passwordFile = `${record.folder}.password`
  await writeFile(passwordFile, record.password, { mode: 0o600 })
  if (user) {
    await chown(record.folder, user.uid, user.gid)
    await chown(passwordFile, user.uid, user.gid)
  }
  try {
    await asUser(await tool('initdb'), [
      ...['-D', record.folder, '-U', 'postgres', '-E', 'UTF8', '--locale=C.UTF-8'],
      ...['--auth=scram-sha-256', `--pwfile=${passwordFile}`],
    ])
  } finally {
    await rm(passwordFile, { force: true })
  }
  await appendFile(
    join(record.folder, 'postgresql.conf'),
    `listen_addresses = '127.0.0.1'\nunix_socket_directories = ''\ntimezone = 'UTC'\n${settings}`,
  )
}

async function start(record: ClusterRecord) {
  const log = join(record.folder, 'server.log')
  try {
    // prettier to read than a second settings file: the port may change from one start to the next
    await asUser(await tool('pg_ctl'), [
      ...['-D', record.folder, '-l', log, '-w', '-t', '60', '-o', `-p ${record.port}`, 'start'],
    ])
  } catch (error) {
    const tail = await readFile(log, 'utf8').then(
      (text) => text.trim().split('\n').slice(-5).join('\n'),
      () => '',
    )
    throw new Error(`PostgreSQL did not start.\n${tail || (error as Error).message}`)
  }
}

async function stop(folder: string) {
  await asUser(await tool('pg_ctl'), ['-D', folder, '-m', 'fast', '-w', 'stop']).catch(() => {})
}

async function isRunning(folder: string) {
  return asUser(await tool('pg_ctl'), ['-D', folder, 'status']).then(
    () => true,
    () => false,
  )
}

/** PostgreSQL refuses to run as root: root's servers belong to the user that its package made. */
async function ordinaryUser(): Promise<{ uid: number; gid: number } | null> {
  if (process.getuid?.() !== 0) return null
  for (const name of ['postgres', 'nobody']) {
    const line = (await readFile('/etc/passwd', 'utf8')).split('\n').find((row) => row.startsWith(`${name}:`))
    if (line) return { uid: Number(line.split(':')[2]), gid: Number(line.split(':')[3]) }
  }
  throw new Error('PostgreSQL does not run as root, and there is no user "postgres" to run it.')
}

async function asUser(command: string, args: string[]) {
  const user = await ordinaryUser()
  // The log of a started server stays open: without "ignore" its pipes would keep this process waiting.
  return new Promise<void>((done, failed) => {
    const child = execFile(command, args, { ...user, cwd: '/', env: { ...process.env, LC_ALL: 'C.UTF-8' } })
    let text = ''
    child.stderr?.on('data', (part) => (text += part))
    child.on('error', failed)
    child.on('exit', (code) =>
      code === 0 ? done() : failed(new Error(text.trim() || `${command} ended with ${code}`)),
    )
  })
}

/** Root's home is closed to the user who runs the server; then its folder lies beside the system's own databases. */
async function reachableFolder(wanted: string): Promise<string> {
  if (!(await ordinaryUser())) return wanted
  for (let folder = dirname(wanted); folder !== '/'; folder = dirname(folder)) {
    const open = existsSync(folder) ? ((await stat(folder)).mode & 0o001) === 1 : true
    if (!open)
      return `/var/lib/postgresql/coaching-${createHash('sha256').update(wanted).digest('hex').slice(0, 10)}`
  }
  return wanted
}

async function tool(name: string): Promise<string> {
  return join(await binaries(), name)
}

async function binaries(): Promise<string> {
  for (const version of [19, 18, 17, 16, 15]) {
    const folder = `/usr/lib/postgresql/${version}/bin`
    if (existsSync(join(folder, 'initdb'))) return folder
  }
  const { stdout } = await run('pg_config', ['--bindir']).catch(() => ({ stdout: '' }))
  if (stdout && existsSync(join(stdout.trim(), 'initdb'))) return stdout.trim()
  throw new Error('PostgreSQL 15 or newer is not installed.')
}

async function hasCron(): Promise<boolean> {
  const folder = await binaries()
  const library = folder.replace(/bin$/, 'lib/pg_cron.so')
  if (existsSync(library)) return true
  const { stdout } = await run(join(folder, 'pg_config'), ['--pkglibdir']).catch(() => ({ stdout: '' }))
  return stdout !== '' && existsSync(join(stdout.trim(), 'pg_cron.so'))
}

/** The preferred port when it is free, else any. */
function freePort(preferred = 0): Promise<number> {
  return new Promise((done, failed) => {
    const probe = createServer()
    probe.once('error', () => (preferred ? freePort().then(done, failed) : failed(new Error('no free port'))))
    probe.listen(preferred, '127.0.0.1', () => {
      const { port } = probe.address() as { port: number }
      probe.close(() => done(port))
    })
  })
}
