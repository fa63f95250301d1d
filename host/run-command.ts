import { spawn } from 'node:child_process';

export interface CommandResult {
  /** Null when a signal ended the program or it never started. */
  status: number | null;
  /** What it wrote as its result. */
  output: string;
  /** The same with its error messages in between. */
  everything: string;
  /** Why it could not start. */
  error?: string;
}

/** Runs a program without input to its end. Never rejects. */
export type RunCommand = (program: string, args: readonly string[]) => Promise<CommandResult>;

export const runCommand: RunCommand = (program, args) =>
  new Promise((resolve) => {
    let output = '';
    let everything = '';
    const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
    child.stdout.setEncoding('utf8').on('data', (text) => {
      output += text;
      everything += text;
    });
    child.stderr.setEncoding('utf8').on('data', (text) => {
      everything += text;
    });
    child.on('error', ({ message }) => resolve({ status: null, output, everything, error: message }));
    child.on('close', (status) => resolve({ status, output, everything }));
  });
