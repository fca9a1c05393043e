-- What the bank said the account held after the line; nothing where it left that out. Two equal payments on one
-- day are told apart by it, and a line that the bank words differently is known by it.
alter table public.ledgra_bank_transactions add column told_balance numeric;
alter table public.ledgra_bank_statement_lines alter column balance drop not null, alter column balance drop default;
-- A balance that was left out had become 0, which doesn't follow from the lines around it.
update public.ledgra_bank_statement_lines l set balance = null
from (select id, lag(balance) over w + amount as before, lead(balance) over w - lead(amount) over w as after
  from public.ledgra_bank_statement_lines window w as (partition by statement_id order by line_number, id)) near
where near.id = l.id and l.balance = 0 and coalesce(near.before, near.after) is distinct from 0;

-- The account's files show money in and out the other way round, as many cards do.
alter table public.ledgra_bank_accounts add column statement_inverted boolean;
