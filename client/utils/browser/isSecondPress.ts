/** Whether a press is the second of two quick ones, and meant no more than the first. */
export const isSecondPress = ({ detail }: MouseEvent): boolean => detail > 1
