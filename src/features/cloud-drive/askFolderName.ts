import { toast } from '@/app/toasts'
import { askText } from '@/components/dialogs/ask'

/** Asks for a folder name until `save` succeeds. Returns nothing if the user cancels. */
export const askFolderName = (title: string, initialName: string, save: (name: string) => unknown) =>
  askText(title, initialName, {
    placeholder: '请输入内容',
    yes: '确定',
    run: name => (name.trim() ? save(name.trim()) : toast('请输入内容')),
  })
