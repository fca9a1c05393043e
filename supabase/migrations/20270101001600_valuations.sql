-- As before, and a company may also arrive with what its shares were valued at.
create or replace function public.sharewick_add_company(
  p_workspace_id uuid, p_company jsonb, p_records jsonb default '{}', p_settings jsonb default '{}'
) returns uuid language plpgsql set search_path = '' as $$
declare
  v_company uuid := gen_random_uuid();
  v_table text;
begin
  insert into public.sharewick_companies (
    id, workspace_id, name, jurisdiction, incorporation_date, authorized_shares, option_pool_authorized, par_value
  )
  select v_company, p_workspace_id, c.name, c.jurisdiction, c.incorporation_date,
    coalesce(c.authorized_shares, 10000000), coalesce(c.option_pool_authorized, 0), c.par_value
  from jsonb_populate_record(null::public.sharewick_companies, p_company) c;
  if p_settings <> '{}' then perform public.sharewick_merge_settings(v_company, p_settings); end if;

  -- In this order, since later records point to earlier ones.
  foreach v_table in array array[
    'share_classes', 'shareholders', 'funding_rounds', 'safes', 'warrants', 'option_grants',
    'transactions', 'board_seats', 'snapshots', 'valuations'
  ] loop
    perform app.write_rows(('public.sharewick_' || v_table)::regclass, v_company, p_records -> v_table);
  end loop;
  return v_company;
end $$;

-- ---------------------------------------------------------------- valuations that run out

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

create function app.watch_valuation() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('valuation-expiry', '{}', now(), new.id::text);
  return null;
end $$;
create trigger watch after insert on public.sharewick_valuations for each row execute function app.watch_valuation();
select public.schedule_work('valuation-expiry') where exists (select from public.sharewick_valuations);
