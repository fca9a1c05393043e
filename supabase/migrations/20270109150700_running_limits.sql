-- The most people whom a workspace may reach in a day, where whoever runs the system has set it.
create table app.people_per_day (id boolean primary key default true check (id), most int not null check (most > 0));

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.reach_of(uuid);

drop function app.room_today(mailings,integer);

drop function claim_letters(integer,integer,uuid[],integer);

create or replace function app.room_today(p_mailing public.mailings) returns int language sql stable set search_path = '' as $$
  select least(coalesce((
    select s.per_day - coalesce((
      select count from app.mail_counts where key = app.domain_key(p_mailing) and since = date_trunc('day', now(), 'UTC')
    ), 0)
    from public.mail_senders s
    where s.workspace_id = p_mailing.workspace_id and s.address = app.sending_domain(s.workspace_id, p_mailing.from_email)
  ), 1000000), (
    select greatest(reach.per_day - coalesce((
      select count from app.mail_counts where key = 'many by ' || reach.writer and since = date_trunc('day', now(), 'UTC')
    ), 0), 0)
    from app.reach_of(p_mailing.workspace_id) reach
    where exists (select from app.mail_apps where app = p_mailing.app and more is not null)
      and (reach.is_set or not exists (
        select from public.workspaces w join public.user_roles u on u.user_id = w.created_by and u.role = 'super_admin'
        where w.id = p_mailing.workspace_id))
  ))
$$;

create or replace function public.claim_letters(
  p_most int, p_per_hour int default null, p_known uuid[] default '{}'
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hour constant timestamptz := date_trunc('hour', now());
  v_room int := 1000000;
  v_room_for_many int := 1000000;
  v_room_today int;
  v_waiting int;
  v_mailing public.mailings;
  v_letters jsonb;
  v_gone jsonb;
begin
  -- Runners take turns here, or they would count the same room twice.
  perform pg_advisory_xact_lock(hashtext('claim_letters'));

  -- Whoever had these disappeared. What the server hadn't got yet is sent after all.
  update public.mail_letters set status = 'waiting' where status = 'sending' and due_at <= now() and not is_begun;
  -- It may have got the others, so nobody sends them again unasked.
  perform public.note_letters(lost) from (
    select jsonb_agg(jsonb_build_object('id', id, 'event', 'uncertain',
      'error', 'The connection to the mail server broke off. It may have sent this or not.')) as lost
    from public.mail_letters where status = 'sending' and due_at <= now()
  ) l where lost is not null;

  p_per_hour := least(p_per_hour, app.whole(app.mail_settings() ->> 'rateLimitPerHour'));
  if p_per_hour is not null then
    select p_per_hour - coalesce(sum(count), 0) into v_room from app.mail_counts where key = 'server' and since = v_hour;
    v_room_for_many := v_room - ceil(p_per_hour / 10.0);
  end if;

  select count(*) into v_waiting from app.waiting_letters(p_most);
  if v_waiting < p_most and v_room_for_many > 0 then
    select * into v_mailing from public.mailings m
    where m.has_more and m.status = 'active' order by m.served_at limit 1;
    if found then
      -- An app that is asked for none can say why its readers wait.
      v_room_today := greatest(app.room_today(v_mailing), 0);
      begin
        execute format('select %s($1, $2)', (select more from app.mail_apps where app = v_mailing.app))
          into v_mailing.has_more using v_mailing.id, least(p_most - v_waiting, v_room_for_many, v_room_today);
      exception when others then
        -- One app's fault must not keep everybody's mail waiting.
        raise warning 'The mailing % was stopped: %', v_mailing.id, sqlerrm;
        update public.mailings set status = 'paused' where id = v_mailing.id;
      end;
      update public.mailings set has_more = v_mailing.has_more,
        served_at = clock_timestamp() + case v_room_today when 0 then interval '5 minutes' else interval '0' end where id = v_mailing.id;
    end if;
  end if;

  -- Someone may have left since this was written.
  loop
    select jsonb_agg(jsonb_build_object('id', l.id, 'event', 'dropped', 'error', 'This address is on the suppression list.')) into v_gone
    from app.waiting_letters(greatest(p_most, 20)) l join public.mailings m on m.id = l.mailing_id
    where m.can_leave and app.is_suppressed(m.workspace_id, l.email) or app.is_blocked(l.email);
    exit when v_gone is null;
    perform public.note_letters(v_gone);
  end loop;

  with waiting as (
    select * from app.waiting_letters(p_most)
  ), mailing as materialized (
    select id, workspace_id, from_email, can_leave, app.room_today(m) as room_today
    from public.mailings m where m.status = 'active' and m.id in (select mailing_id from waiting)
  ), next as (
    select l.id, m.can_leave, row_number() over (partition by m.can_leave order by l.due_at) as place,
      row_number() over (partition by m.workspace_id, m.from_email order by l.due_at) as place_today, m.room_today
    from waiting l join mailing m on m.id = l.mailing_id
  ), chosen as (
    select id, can_leave from next
    where not can_leave or (place <= v_room_for_many and place_today <= room_today)
    order by can_leave, place limit greatest(least(p_most, v_room), 0)
  ), claimed as (
    update public.mail_letters l
    set status = 'sending', attempts = attempts + 1, is_begun = chosen.can_leave,
      -- Whoever wrote to one person hears soon that it may have got lost.
      due_at = now() + case when chosen.can_leave then interval '3 minutes' else interval '40 seconds' end
    from chosen where l.id = chosen.id
    returning l.id, l.mailing_id, l.email, l.fields, l.answers, l.mark, l.attempts
  ), counted as (
    insert into app.mail_counts as c (key, since, count)
    select 'server', v_hour, count(*) from claimed having count(*) > 0
    union all
    select app.domain_key(m), date_trunc('day', now(), 'UTC'), count(*)
    from claimed join public.mailings m on m.id = mailing_id where app.domain_key(m) is not null group by 1
    union all
    select 'many by ' || reach.writer, date_trunc('day', now(), 'UTC'), sum(n)
    from (select workspace_id, count(*) as n from claimed join public.mailings m on m.id = mailing_id
      join app.mail_apps a on a.app = m.app and a.more is not null group by 1) sent, app.reach_of(workspace_id) reach
    group by 1
    on conflict (key, since) do update set count = c.count + excluded.count
  )
  select jsonb_agg(to_jsonb(claimed)) into v_letters from claimed;

  if v_letters is not null then
    -- Should this runner disappear, another one goes on.
    perform public.wake_mail(now() + interval '45 seconds');
    return jsonb_build_object('letters', v_letters, 'mailings', (
      select coalesce(jsonb_agg(to_jsonb(m) || jsonb_build_object('is_proven', app.sending_domain(m.workspace_id, m.from_email) is not null)), '[]')
      from public.mailings m
      where m.id <> all (p_known) and m.id in (select (l ->> 'mailing_id')::uuid from jsonb_array_elements(v_letters) l)
    ));
  end if;
  delete from app.mail_counts where since < now() - interval '2 days';
  return jsonb_build_object('letters', '[]'::jsonb, 'mailings', '[]'::jsonb, 'next', (
    select min(at) from (
      select case l.status when 'sending' then l.due_at else greatest(l.due_at, now() + interval '1 minute') end as at
      from public.mail_letters l join public.mailings m on m.id = l.mailing_id
      where l.status = 'sending' or l.status = 'waiting' and m.status = 'active'
      union all
      -- An app may look through many before it finds the next one who is meant.
      select case when v_room_for_many > 0 and app.room_today(m) > 0 then now() else now() + interval '5 minutes' end
      from public.mailings m where has_more and status = 'active'
    ) t
  ));
end $$;

select app.offer('public.claim_letters(int,int,uuid[])', 'service_role');

create or replace function public.set_people_per_day(p_most int default null) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if p_most is null then delete from app.people_per_day;
  else
    insert into app.people_per_day as p (most) values (p_most)
    on conflict (id) do update set most = excluded.most where p.most <> excluded.most;
  end if;
end $$;

select app.offer('public.set_people_per_day(int)', 'service_role');

create or replace function app.reach_of(p_workspace_id uuid, out writer text, out per_day int, out is_set boolean) language sql stable set search_path = '' as $$
  select coalesce(created_by || ' within days ' || young_for, id::text),
    coalesce((select most from app.people_per_day), case young_for when 2 then 50 when 7 then 200 when 30 then 1000 else 10000 end),
    exists (select from app.people_per_day)
  from (
    select id, created_by, case when age < interval '2 days' then 2 when age < interval '7 days' then 7 when age < interval '30 days' then 30 end as young_for
    from (select id, created_by, now() - created_at as age from public.workspaces where id = p_workspace_id) w
  ) w
$$;

create or replace function public.count_letter(
  p_to text, p_sender uuid, p_workspace_id uuid default null, p_about text default null, p_per_day int default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_address constant text := lower(trim(p_to));
  v_age constant interval := now() - (select created_at from public.workspaces where id = p_workspace_id);
  v_writer text;
  v_per_day int;
  v_is_member constant boolean := exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_address);
  v record;
  v_count int;
begin
  select writer, case when is_set then per_day else coalesce(p_per_day, per_day) end into v_writer, v_per_day
  from app.reach_of(p_workspace_id);
  delete from app.letters where since < now() - interval '1 hour';
  for v in
    select * from (values
      ('by ' || p_sender, case when p_about is null then 100 end, 'You have sent very many letters.'),
      ('to ' || v_address, case when p_about is null then 5 end, 'This address got several letters already.'),
      (p_about || ' to ' || v_address, 5, 'This was sent to this address several times already.'),
      (case when v_is_member then p_workspace_id::text else v_writer end || ' to ' || v_address, case when v_is_member then 200 when v_age < interval '3 days' then 10 else 60 end,
        'This address got very many letters already.')
    ) as t (key, most, reason) where key is not null and most is not null
  loop
    insert into app.letters as l (key) values (v.key)
    on conflict (key) do update set count = l.count + (l.last_at < now())::int, last_at = now()
    returning count into v_count;
    if v_count > v.most then
      raise exception '% Try again in an hour.', v.reason
        using errcode = 'PT429', detail = case when v.key like 'by %' then 'sender_busy' else 'throttled' end;
    end if;
  end loop;

  if v_age is null or v_is_member then return; end if;
  -- Those who may be many take no room from the others: they wrote first, or anybody can have them written to.
  v_writer := v_writer || coalesce(' up to ' || p_per_day, '');
  delete from app.people_reached where day < current_date;
  insert into app.people_reached (writer, day, address) values (v_writer, current_date, v_address) on conflict do nothing;
  if not found then return; end if;
  select count(*) into v_count from app.people_reached where writer = v_writer and day = current_date;
  if v_count > v_per_day then
    raise exception 'Your workspace has written to very many people today. The others can be written to tomorrow.'
      using errcode = 'PT429', detail = 'throttled', hint = 'tomorrow';
  end if;
end $$;

select app.offer('public.count_letter(text,uuid,uuid,text,int)', 'service_role');

create or replace function app.number_text(p_sequence public.ledgra_number_sequences, p_label text) returns text
language sql immutable set search_path = '' as $$
  select concat(p_sequence.prefix, p_sequence.separator, p_label,
    lpad(p_sequence.next_number::text, greatest(p_sequence.padding, length(p_sequence.next_number::text)), '0'), p_sequence.suffix)
$$;

create or replace function app.next_free_number(p_sequence public.ledgra_number_sequences, p_label text) returns bigint
language plpgsql stable set search_path = '' as $$
declare
  v constant app.numbered := (select n from app.numbered n where sequence_type = p_sequence.sequence_type);
  v_free bigint;
begin
  execute format($q$
    select $3 + count(*) from (
      select n, row_number() over (order by n) as place from (
        select distinct digits::bigint as n from (
          select substr(%1$I, length($2) + 1, length(%1$I) - length($2) - length($4)) as digits from public.%2$I
          where company_id = $1 and starts_with(%1$I, $2) and right(%1$I, length($4)) = $4 and length(%1$I) > length($2) + length($4)
        ) taken where digits ~ '^\d{1,18}$' and digits = lpad(digits::bigint::text, greatest($5, length(digits::bigint::text)), '0')
      ) numbers where n >= $3
    ) row_of where n = $3 + place - 1 $q$, v.column_name, v.table_name)
  into v_free using p_sequence.company_id, concat(p_sequence.prefix, p_sequence.separator, p_label),
    p_sequence.next_number::bigint, coalesce(p_sequence.suffix, ''), p_sequence.padding;
  return v_free;
end $$;

create or replace function app.next_number(p_company_id uuid, p_sequence_type text, p_fallback_prefix text default '') returns text
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_number_sequences;
  v_today constant date := now() at time zone 'utc';
  v_from date;
  v_label text;
  v_value text;
begin
  perform app.lock_books(p_company_id);
  insert into public.ledgra_number_sequences (company_id, sequence_type, prefix, next_number)
  values (p_company_id, p_sequence_type,
    p_fallback_prefix || case when p_fallback_prefix ~ '(^|[-/ ])$' then '' else '-' end, 1001)
  on conflict (company_id, sequence_type) do nothing;
  select * into v from public.ledgra_number_sequences
  where company_id = p_company_id and sequence_type = p_sequence_type for update;

  select case v.reset_cadence
    when 'monthly' then date_trunc('month', v_today)
    when 'yearly' then date_trunc('year', v_today - make_interval(months => fiscal_year_start - 1))
      + make_interval(months => fiscal_year_start - 1)
  end into v_from from public.ledgra_companies where id = p_company_id;
  if v_from > v.counts_from then v.next_number := 1; end if;
  v_label := case v.reset_cadence when 'monthly' then to_char(v_from, 'YYYY-MM-') when 'yearly' then to_char(v_from, 'YYYY-') end;
  v_value := app.number_text(v, v_label);
  if app.is_numbered(p_company_id, p_sequence_type, v_value) then
    v.next_number := app.next_free_number(v, v_label);
    v_value := app.number_text(v, v_label);
  end if;
  v.next_number := v.next_number + 1;
  update public.ledgra_number_sequences
  set next_number = v.next_number, counts_from = v_from, updated_at = now() where id = v.id;
  return v_value;
end $$;
set check_function_bodies = on;
-- End of the functions.
