import { CircleQuestionMark } from 'lucide-react';
import { Icon } from './Icon';

/** Says how to write a value or a calculation of a macro. */
export function MacroSyntaxHelp({ text }: { text: string }) {
  return (
    <span className="macro-syntax-help" role="img" aria-label={text} title={text}>
      <Icon of={CircleQuestionMark} small />
    </span>
  );
}
