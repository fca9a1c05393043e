-- What a share is worth, and until when that holds.

create table public.sharewick_valuations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  valuation_date date not null default current_date,
  fmv_per_share numeric not null check (fmv_per_share > 0),
  valuation_firm text,
  expiry_date date,
  status text not null default 'active' check (status in ('active', 'superseded')),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (expiry_date > valuation_date)
);
select app.protect_company('public.sharewick_valuations', 'records');
select app.touches('public.sharewick_valuations');
create index on public.sharewick_valuations (company_id, valuation_date desc, id);
select app.announce('public.sharewick_valuations');

-- Looks through the latest valuation of every company and writes a notice once it has come as near to
-- its end as the company's settings say, one for each of their warnings. Comes back the next day.
create function public.sharewick_warn_of_expiry() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_notice uuid;
begin
  for v in
    with latest as (
      select distinct on (company_id) * from public.sharewick_valuations
      where status = 'active' and valuation_date <= current_date
      order by company_id, valuation_date desc, created_at desc
    )
    select c.id as company_id, c.name, c.workspace_id, l.id, l.expiry_date, l.expiry_date - current_date as days_left,
      warning.days, s.settings -> 'valuation_expiry' -> 'email_admins' = 'true' as by_mail
    from latest l
    join public.sharewick_companies c on c.id = l.company_id
    left join public.sharewick_settings s on s.company_id = l.company_id
    cross join lateral (
      -- What is no number is left out: one company's settings must not end everyone's warnings.
      select min(mark) as days from (
        select case jsonb_typeof(day) when 'number' then day::text::numeric end as mark
        from jsonb_array_elements(case jsonb_typeof(s.settings -> 'valuation_expiry' -> 'windows')
          when 'array' then s.settings -> 'valuation_expiry' -> 'windows' else '[90, 30]' end) day
      ) marks
      where mark >= l.expiry_date - current_date
    ) warning
    where l.expiry_date > current_date and warning.days is not null
      and s.settings -> 'valuation_expiry' -> 'enabled' is distinct from 'false'
      and not exists (
        select from public.sharewick_notifications n
        where n.related_entity_id = l.id and n.metadata -> 'days' = to_jsonb(warning.days))
  loop
    insert into public.sharewick_notifications
      (company_id, type, title, message, severity, related_entity_type, related_entity_id, metadata, action_url)
    values (
      v.company_id, 'valuation_expiry',
      'Valuation runs out in ' || v.days_left || case v.days_left when 1 then ' day' else ' days' end,
      'It holds until ' || to_char(v.expiry_date, 'FMMonth FMDD, YYYY') || '. Options granted later need a new one.',
      case when v.days_left <= 30 then 'warning' else 'info' end,
      'valuation', v.id, jsonb_build_object('days', v.days), '#view=compliance/overview'
    ) returning id into v_notice;
    if v.by_mail then
      perform public.schedule_work('notice-mail',
        jsonb_build_object('noticeId', v_notice, 'userId', m.user_id), now(), v_notice || ' ' || m.user_id)
      from public.workspace_members m where m.workspace_id = v.workspace_id and m.role in ('owner', 'admin');
    end if;
  end loop;
  if exists (select from public.sharewick_valuations where expiry_date > current_date) then
    perform public.schedule_work('valuation-expiry', '{}', current_date + interval '1 day', (current_date + 1)::text);
  end if;
end $$;
select app.offer('public.sharewick_warn_of_expiry()', 'service_role');

-- The daily look ends when nothing is left that could run out, so a new date begins it again.
create function app.watch_valuation() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('valuation-expiry');
  return null;
end $$;
create trigger watch after insert or update of expiry_date on public.sharewick_valuations
  for each row execute function app.watch_valuation();
