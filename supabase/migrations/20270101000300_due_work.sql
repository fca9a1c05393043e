-- Work that must happen at a time, whether or not a window is open. Both hosts run it through
-- the function run-due-work: the embedded one when something is due, a hosted project by its timer.

create table public.due_work (
  id uuid primary key default gen_random_uuid(),
  kind text not null,
  payload jsonb not null default '{}',
  -- Names the occasion, so that scheduling it again doesn't double it.
  occasion text,
  due_at timestamptz not null default now(),
  attempts integer not null default 0,
  status text not null default 'waiting' check (status in ('waiting', 'running', 'done', 'failed')),
  last_error text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (kind, occasion)
);
create index on public.due_work (due_at) where status in ('waiting', 'running');
select app.touches('public.due_work');

-- Only the backend works here; super administrators see what was given up.
select app.lock_table('public.due_work');
revoke insert, update, delete on public.due_work from authenticated;
create policy read on public.due_work for select to authenticated using ((select public.is_super_admin()));

-- Schedules work and says whether it is new. What already waits, ran or failed for the same
-- occasion stays as it is.
create function public.schedule_work(
  p_kind text, p_payload jsonb default '{}', p_due_at timestamptz default now(), p_occasion text default null
) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  insert into public.due_work (kind, payload, due_at, occasion) values (p_kind, p_payload, p_due_at, p_occasion)
  on conflict (kind, occasion) do nothing;
  if not found then return false; end if;
  notify due_work;
  return true;
end $$;
select app.offer('public.schedule_work(text, jsonb, timestamptz, text)', 'service_role');

-- Hands out the next due row. Its due time moves to where another runner may take over, should
-- this one disappear.
create function public.claim_work() returns setof public.due_work
language plpgsql security definer set search_path = '' as $$
begin
  update public.due_work set status = 'failed', last_error = 'It was stopped each time before it could finish.'
  where status = 'running' and due_at <= now() and attempts >= 8;

  return query update public.due_work
    set status = 'running', attempts = attempts + 1, due_at = now() + interval '10 minutes'
    where id = (
      select id from public.due_work where status in ('waiting', 'running') and due_at <= now()
      order by due_at limit 1 for update skip locked
    )
    returning *;

  if not found then
    delete from public.due_work where status = 'done' and updated_at < now() - interval '30 days';
  end if;
end $$;
select app.offer('public.claim_work()', 'service_role');

-- Ends an attempt. One that failed is made again after a minute, then after ever longer pauses;
-- the eighth failure within about 18 hours is the last, and the row stays for people to see.
create function public.finish_work(p_id uuid, p_error text default null) returns text
language sql security definer set search_path = '' as $$
  update public.due_work set
    status = case when p_error is null then 'done' when attempts >= 8 then 'failed' else 'waiting' end,
    due_at = case when p_error is null then due_at else now() + interval '1 minute' * power(3, attempts - 1) end,
    last_error = p_error
  where id = p_id and status = 'running'
  returning status
$$;
select app.offer('public.finish_work(uuid, text)', 'service_role');
