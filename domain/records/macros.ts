export type MacroParameter =
  | { id: string; name: string; type: 'number'; defaultValue: number; description: string }
  | { id: string; name: string; type: 'boolean'; defaultValue: boolean; description: string }
  | { id: string; name: string; type: 'string'; defaultValue: string; description: string };

/** A value that a macro sets: as it stands, as a change of what is there, or computed. */
export type MacroValue =
  | { mode: 'absolute'; value: unknown }
  | { mode: 'relative'; operation?: 'add' | 'subtract' | 'multiply' | 'percent'; value: unknown }
  | { mode: 'calculated'; expression: string };

interface StepBase {
  id: string;
  disabled: boolean;
}

export type MacroStep =
  | (StepBase & { kind: 'action'; actionId: string; input: Record<string, unknown> })
  | (StepBase & { kind: 'wait'; durationMs: number | MacroValue })
  | (StepBase & { kind: 'if'; condition: string; then: MacroStep[]; else: MacroStep[] })
  | (StepBase & { kind: 'loop'; count: number | MacroValue; steps: MacroStep[] })
  | (StepBase & { kind: 'variable'; name: string; value: MacroValue })
  | (StepBase & { kind: 'macro'; macroId: string; arguments: Record<string, unknown> });

export interface Macro {
  id: string;
  number: number;
  name: string;
  description: string;
  aiPrompt?: string;
  mode: 'steps' | 'javascript';
  parameters: MacroParameter[];
  steps: MacroStep[];
  script: string;
  timeoutMs: number;
  errorPolicy: 'stop' | 'continue';
  trustedScriptHash?: string;
  createdAt: number;
  updatedAt: number;
}
