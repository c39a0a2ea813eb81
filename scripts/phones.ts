import { execFileSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { version as appVersion } from '../package.json'

/** Builds the app for phones, and adds or renews the Android and iOS projects around it. */
const needsNode = 24

/** The shell's command line wants a newer Node than the rest: npm brings it along where it is missing. */
const node = `node-${process.platform.replace('win32', 'win')}-${process.arch}@${needsNode}`
const newer = Number(process.versions.node.split('.')[0]) < needsNode ? ['--package', node] : []

const npx = (...args: string[]) => execFileSync('npx', args, { stdio: 'inherit' })
const capacitor = (...args: string[]) =>
  npx('--yes', ...newer, '--package', '@capacitor/cli@9.1', '--', 'cap', ...args)

/** Puts a text before a mark in a file of the generated projects, unless it is there. */
function insert(file: string, mark: string, text: string) {
  const content = readFileSync(file, 'utf8')
  if (content.includes(text)) return
  const at = content.lastIndexOf(mark)
  if (at < 0) throw new Error(`No ${mark} in ${file}`)
  writeFileSync(file, content.slice(0, at) + text + content.slice(at))
}

/** Gives a setting of the generated projects its value. */
function set(file: string, name: string, value: string) {
  const content = readFileSync(file, 'utf8')
  writeFileSync(file, content.replace(new RegExp(`(\\b${name}(?: =)? )[^\\n;]+`, 'g'), `$1${value}`))
}

const androidPermissions = [
  'CAMERA',
  'RECORD_AUDIO',
  'MODIFY_AUDIO_SETTINGS',
  'ACCESS_COARSE_LOCATION',
  'ACCESS_FINE_LOCATION',
  'ACCESS_NETWORK_STATE',
]

/** Apps that the app looks for before it opens them. */
const mapApp = { android: 'com.autonavi.minimap', ios: 'iosamap' }

const iosReasons = {
  NSCameraUsageDescription: '用于拍摄照片和视频，以及视频通话',
  NSMicrophoneUsageDescription: '用于录制语音、会议录音和通话',
  NSLocationWhenInUseUsageDescription: '我们需要获取您的位置信息以提供服务',
  NSPhotoLibraryUsageDescription: '用于选择要发送或上传的图片和视频',
  NSPhotoLibraryAddUsageDescription: '用于把图片保存到相册',
}

if (!process.env.VITE_SERVER)
  throw new Error(
    'Name the company server that phones reach, for example VITE_SERVER=https://office.example.com',
  )

npx('vite', 'build', '--emptyOutDir')
for (const platform of ['android', 'ios']) if (!existsSync(platform)) capacitor('add', platform)
capacitor('sync')

insert(
  'android/app/src/main/AndroidManifest.xml',
  '</manifest>',
  `${androidPermissions.map(name => `    <uses-permission android:name="android.permission.${name}" />\n`).join('')}    <queries><package android:name="${mapApp.android}" /></queries>\n`,
)
insert(
  'ios/App/App/Info.plist',
  '</dict>',
  `${Object.entries(iosReasons)
    .map(([key, reason]) => `\t<key>${key}</key>\n\t<string>${reason}</string>\n`)
    .join(
      '',
    )}\t<key>LSApplicationQueriesSchemes</key>\n\t<array>\n\t\t<string>${mapApp.ios}</string>\n\t</array>\n`,
)

// Stores want a higher number with each version: 2.2.0 is 220.
const number = appVersion.replaceAll('.', '')
set('android/app/build.gradle', 'versionName', `"${appVersion}"`)
set('android/app/build.gradle', 'versionCode', number)
set('ios/App/App.xcodeproj/project.pbxproj', 'MARKETING_VERSION', appVersion)
set('ios/App/App.xcodeproj/project.pbxproj', 'CURRENT_PROJECT_VERSION', number)

// The launcher icons and the splash screens, drawn from the app's icon.
const drawings = '.cache/icon'
mkdirSync(drawings, { recursive: true })
copyFileSync('public/icon.svg', `${drawings}/logo.svg`)
const backgrounds = ['--iconBackgroundColor', '#5aaaf7', '--splashBackgroundColor', '#ffffff']
npx('--yes', '@capacitor/assets@4', 'generate', '--assetPath', drawings, ...backgrounds, '--android', '--ios')
