import { toast } from '@/app/toasts'
import { askText } from '@/components/dialogs/ask'

/** Asks for the name of a folder until `save` has taken one. Nothing when the user cancels. */
export const askFolderName = (title: string, start: string, save: (name: string) => unknown) =>
  askText(title, start, {
    placeholder: '请输入内容',
    yes: '确定',
    run: name => (name.trim() ? save(name.trim()) : toast('请输入内容')),
  })
