import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Hono } from 'hono'
import { AnswerStreams } from '../ai/answerStreams'
import { writeMinutes } from '../ai/summary'
import { body, change, validate, membersOnly, ok, okStream, streamPage, query } from '../http/responses'
import { migrateMeetings } from '../meetings/migrateMeetings'
import { meetingsOf } from '../meetings/meetings'
import { recordingsOf } from '../meetings/recordings'
import { meetingForm, meetingsQuery, minutesForm, statusForm, uploadForm } from '../meetings/requests'
import { seedMeetings } from '../meetings/seed'
import { Transcriber } from '../meetings/transcriber'
import { afterCommit } from '../storage/database'
import type { RouteEnv, Services } from '../services'
import { serverAddress } from '../settings'
import { receiveFile, takesFile } from '../http/uploads'

export function routes(services: Services) {
  const { settings, sessions, now } = services
  const meetings = meetingsOf(services)
  const recordings = recordingsOf(services)
  new Transcriber(services, recordings)
  const answers = new AnswerStreams({ stopsOnDisconnect: true })

  return new Hono<RouteEnv>()
    .get('/office/meeting/list', c =>
      okStream(c, streamPage(meetings.list(c.get('user'), query(c, meetingsQuery)))),
    )
    .get('/office/meeting/detail/:id', c =>
      ok(c, meetings.get(c.get('user'), c.req.param('id'), serverAddress(settings, c.req))),
    )
    .post('/office/meeting/addOrUpd', async c => {
      const form = await body(c, meetingForm)
      return change(c, () => meetings.save(c.get('user'), form), {
        onResubmit: meetingId => meetings.save(c.get('user'), { ...form, meetingId }),
      })
    })
    .delete('/office/meeting/delete/:id', c =>
      change(c, () => meetings.remove(c.get('user'), c.req.param('id'))),
    )
    .post('/office/meeting/changeStatus', async c => {
      const form = await body(c, statusForm)
      const recorder = [c.get('user'), sessions.idOf(c.get('token'))] as const
      return recordings.isStillRecording(...recorder, form)
        ? ok(c)
        : change(c, () => recordings.setStatus(...recorder, form))
    })
    .post('/office/meeting/uploadMeetingFile', takesFile, async c => {
      const { path, name, fields } = await receiveFile(c, services)
      let isNew = false
      try {
        return change(c, () => {
          const { meetingId } = validate(fields, uploadForm)
          const isAdded = recordings.add(c.get('user'), meetingId, name, path)
          afterCommit(services.db, () => (isNew = isAdded))
        })
      } finally {
        if (!isNew) await rm(join(services.filesFolder, basename(path)), { force: true })
      }
    })
    .post('/office/meeting/meetingRecordParse/:id', c =>
      change(c, () => recordings.transcribeNow(c.get('user'), c.req.param('id'))),
    )
    .post('/office/meeting/buildMeetingResult', membersOnly, async c => {
      const { contentText } = await body(c, minutesForm)
      return answers.stream(
        c,
        c.get('user').userId,
        { conversation_id: '' },
        stopped => writeMinutes(contentText, settings, stopped),
        content => [{ content, created_at: Math.floor(now() / 1000) }],
      )
    })
}

export const migrations = {
  'meetings of earlier versions': migrateMeetings,
  'meetings by status': (services: Services) => meetingsOf(services).records.reindexPeople(),
}
export const companyMigrations = { 'meeting samples': seedMeetings }
