-- An entry stands on the day that it is about; when it was written is kept beside it.
alter table public.sharewick_transactions add column recorded_at timestamptz not null default now();
comment on column public.sharewick_transactions.recorded_at is
  'When the entry was written. "created_at" is the day that it is about.';

-- Reversals that are on record get the day of what they take back, or the months between count it. Nobody
-- changed anything, so no log tells of it.
alter table public.sharewick_transactions disable trigger user;
update public.sharewick_transactions set recorded_at = case
  when reversed_transaction_id is null then greatest(created_at, updated_at) else created_at end;
with recursive origin as (
  select id, id as entry_id, created_at from public.sharewick_transactions where reversed_transaction_id is null
  union all
  select o.id, t.id, o.created_at
  from origin o join public.sharewick_transactions t on t.reversed_transaction_id = o.entry_id
)
update public.sharewick_transactions t set created_at = o.created_at
from origin o where o.entry_id = t.id and t.reversed_transaction_id is not null;
alter table public.sharewick_transactions enable trigger user;

create trigger stamp_recorded before insert or update on public.sharewick_transactions for each row
  when (current_user in ('anon', 'authenticated')) execute function app.stamp_row('{recorded_at}', '{}');
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.keep_round_day() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.sharewick_transactions where round_id = old.id) then
    raise exception 'The shares of % stand in the ledger on its day. Take back the closing to change it.', old.name
      using errcode = '23503';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger keep_round_day before update of round_date on public.sharewick_funding_rounds for each row
  when (old.status = 'closed' and new.status = 'closed' and new.round_date is distinct from old.round_date)
  execute function app.keep_round_day();
