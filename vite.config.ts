import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import { existsSync, mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import type { Plugin } from 'postcss'
import icons from 'unplugin-icons/vite'
import components from 'unplugin-vue-components/vite'
import type { Plugin as VitePlugin } from 'vite'
import { defineConfig } from 'vitest/config'

const { env } = process
// A line without a value sets nothing: with an empty VITE_SERVER nobody got into the chat.
for (const name in env) if (!env[name]) delete env[name]

/** Replaces units by the variables of src/theme.css: `12rpx` is 12 times --rpx. Old browsers lack the other three. */
const units: Plugin = {
  postcssPlugin: 'units',
  Declaration(declaration) {
    const { prop, value } = declaration
    if (!/^--(cqh|ic|lh)$/.test(prop) && !value.includes('url('))
      declaration.value = value.replace(/(-?\d*\.?\d+)(rpx|cqh|ic|lh)\b/g, 'calc($1 * var(--$2))')
  },
}

/** Vant's icon font lies inside its styles. As a file of its own it loads beside them, when an icon shows. */
const iconFont: VitePlugin = {
  name: 'icon-font',
  enforce: 'pre',
  transform(code, id) {
    const [, font] = /vant\/es\/icon\/index\.css/.test(id) ? (/base64,([^)]+)/.exec(code) ?? []) : []
    if (!font) return
    const folder = new URL('.cache/', import.meta.url).pathname
    mkdirSync(folder, { recursive: true })
    writeFileSync(`${folder}vant-icon.woff2`, Buffer.from(font, 'base64'))
    return code.replace(/src:url\([^}]+}/, `src:url(${folder}vant-icon.woff2) format("woff2")}`)
  },
}

/** Small copies of the built files lie beside them: the server sends what the browser can read. */
const smallCopies: VitePlugin = {
  name: 'small-copies',
  apply: 'build',
  writeBundle({ dir }, bundle) {
    for (const [name, file] of Object.entries(bundle)) {
      if (!/\.(js|css)$/.test(name)) continue
      const content = Buffer.from(file.type === 'chunk' ? file.code : file.source)
      writeFileSync(`${dir}/${name}.gz`, gzipSync(content, { level: 9 }))
      writeFileSync(`${dir}/${name}.br`, brotliCompressSync(content))
    }
  },
}

/** Keeps the files of the previous build, which phones with an open app still load. Removes older ones. */
const previousBuild: VitePlugin = {
  name: 'previous-build',
  apply: 'build',
  buildStart() {
    if (!existsSync('dist/index.html') || !existsSync('dist/assets')) return
    const builtAt = statSync('dist/index.html').mtimeMs
    for (const name of readdirSync('dist/assets')) {
      const file = `dist/assets/${name}`
      // A build writes all its files within a minute.
      if (statSync(file).mtimeMs < builtAt - 60_000) rmSync(file)
    }
  },
}

export default defineConfig({
  plugins: [
    iconFont,
    smallCopies,
    previousBuild,
    vue(),
    icons({ compiler: 'vue3', scale: 1 }),
    components({ dirs: [], resolvers: [VantResolver()], dts: false }),
  ],
  resolve: { alias: { '@': new URL('src', import.meta.url).pathname } },
  css: { postcss: { plugins: [units] } },
  cacheDir: '.cache/vite',
  build: {
    target: 'es2022',
    cssTarget: ['chrome86', 'ios15'],
    emptyOutDir: false,
    chunkSizeWarningLimit: 800,
    rolldownOptions: {
      output: {
        codeSplitting: {
          // Hundreds of small files take longer than a few large ones. A `pages.ts` in one of the last two groups
          // would have every page wait for it.
          groups: [
            { name: 'first', tags: ['$initial'], priority: 4 },
            { name: 'shared', minShareCount: 6, priority: 3 },
            { name: 'chat', test: /src.(chat|features.calls.(?!pages))/, priority: 2 },
            { name: 'TabPage', test: /src.features.home.(TabPage|tabs|conversations|search)/, priority: 1 },
          ],
        },
      },
    },
  },
  test: {
    reporters: ['default', './tests/summaryReporter.ts'],
    projects: [
      {
        extends: true,
        test: { name: 'units', include: ['{src,server}/**/*.test.ts'] },
      },
      {
        extends: true,
        test: {
          name: 'journeys',
          include: ['tests/**/*.test.ts'],
          globalSetup: ['./tests/browser.ts'],
          // Each drives several phones. Beside the other tests, or more at once, they wait for each other.
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
          testTimeout: 400_000,
        },
      },
    ],
    globalSetup: ['./tests/tempFolder.ts'],
    setupFiles: './tests/unitSetup.ts',
    // Long enough for a busy machine.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 60_000 } },
    server: { deps: { inline: ['vant'] } },
  },
})
