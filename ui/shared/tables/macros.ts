export const macroVariableHelp =
  'Use $name to insert vars.name as its original type. Bare and quoted references work, for example: ' +
  '{"fixtureNumbers": $fixtures}, {"value": $level}, or {"name": $label}. ' +
  'Explicit roots include $params.amount, $state.show.name and $loop.iteration.';

export const macroCalculationHelp =
  'Calculations support numbers, quoted strings, booleans, arrays such as [1,2,3,4], $name or vars.name references, ' +
  '+ - * / % comparisons, && || !, and abs, ceil, clamp, floor, lerp, max, min and round functions.';
