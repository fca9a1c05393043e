-- Mail to people outside: each letter goes to the server once, whoever asks for it.

-- An app that sends mail names the functions that are told what became of it, and that give a mailing its next letters.
create table app.mail_apps (
  app text primary key,
  told regproc not null,
  more regproc
);

-- An address, or a whole domain, that a workspace may send from once it has proved that it owns it.
create table public.mail_senders (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  address text not null check (address = lower(trim(address))),
  proven_at timestamptz,
  -- The most letters of a day, for a domain that receivers don't know yet.
  per_day int check (per_day >= 0),
  created_at timestamptz not null default now(),
  unique (workspace_id, address)
);
select app.protect_workspace('public.mail_senders', 'viewer', 'admin');
revoke insert, update, delete on public.mail_senders from authenticated;

-- What the letters of a mailing share. It no longer changes once the first of them is written.
create table public.mailings (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  app text not null references app.mail_apps (app),
  status text not null default 'active' check (status in ('active', 'paused', 'ended')),
  -- Tells its readers how to leave, and never reaches those who left.
  can_leave boolean not null default false,
  -- Says that no person wrote it, so that other machines don't answer.
  is_automatic boolean not null default false,
  -- Its opens and clicks are counted where links can lead back here.
  is_followed boolean not null default false,
  from_name text,
  from_email text,
  reply_to text,
  subject text not null,
  html text not null,
  -- Made from the page where the app gives none.
  plain text,
  -- Who writes, and from where.
  footer text,
  -- Whether the app still has letters for it.
  has_more boolean not null default false,
  served_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);
create index on public.mailings (workspace_id);
create index on public.mailings (served_at) where has_more and status = 'active';

create table public.mail_letters (
  id uuid primary key default gen_random_uuid(),
  mailing_id uuid not null references public.mailings (id) on delete cascade,
  email text not null,
  -- What the names in double braces stand for; forgotten once it is sent.
  fields jsonb,
  -- The message that it answers.
  answers text,
  -- Known to the letter's reader alone: it proves where answers, bounces and clicks belong.
  mark text not null default replace(gen_random_uuid()::text, '-', ''),
  status text not null default 'waiting'
    check (status in ('waiting', 'sending', 'sent', 'failed', 'uncertain', 'dropped')),
  due_at timestamptz not null default now(),
  attempts int not null default 0,
  error text,
  -- How often it was opened, clicked and answered, as far as that is still counted.
  echoes int not null default 0
);
create index on public.mail_letters (mailing_id);
create index on public.mail_letters (due_at) where status in ('waiting', 'sending');

-- How far a mailbox has been read. People open it too, so "unread" says nothing.
create table public.mailbox_places (
  mailbox text primary key,
  validity text not null,
  last_uid bigint not null
);

do $$
declare v_table regclass;
begin
  foreach v_table in array array['public.mailings', 'public.mail_letters', 'public.mailbox_places']::regclass[] loop
    perform app.lock_table(v_table);
    execute format('revoke all on %s from authenticated', v_table);
  end loop;
end $$;

-- Letters that went out in an hour, or in a day from one domain.
create table app.mail_counts (
  key text not null,
  since timestamptz not null,
  count int not null,
  primary key (key, since)
);

-- Whom a workspace must not write to.
create table public.heraldo_suppressions (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  entry_type text not null default 'email' check (entry_type in ('email', 'domain', 'ip')),
  value text not null check (value = lower(trim(value)) and value <> ''),
  reason text not null default 'manual',
  notes text,
  source text not null default 'manual',
  expires_at timestamptz,
  created_at timestamptz not null default now(),
  unique (workspace_id, entry_type, value)
);
select app.protect_workspace('public.heraldo_suppressions');
-- Only they themselves can come back, and nobody else speaks for them.
create policy speak_for_oneself on public.heraldo_suppressions as restrictive for insert to authenticated
  with check (source <> 'reader');
create policy keep_who_left on public.heraldo_suppressions as restrictive for delete to authenticated
  using (source <> 'reader');
create policy keep_reason on public.heraldo_suppressions as restrictive for update to authenticated
  using (source <> 'reader');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.json_words(p_value jsonb) returns text language sql immutable set search_path = '' as $$
  select coalesce(case jsonb_typeof(p_value)
    when 'array' then (
      select string_agg(app.json_words(item), ',' order by n) from jsonb_array_elements(p_value) with ordinality e (item, n)
    )
    when 'object' then coalesce(p_value ->> 'name', p_value ->> 'url')
    when 'number' then trim_scale((p_value #>> '{}')::numeric)::text
    else p_value #>> '{}'
  end, '')
$$;

create or replace function app.read_moment(p_text text) returns timestamptz language plpgsql stable set search_path = '' as $$
declare v_day int;
begin
  if p_text !~ '^[12]\d{3}-(0[1-9]|1[0-2])-\d\d([T ]([01]\d|2[0-3]):[0-5]\d(:[0-5]\d(\.\d{1,9})?)?(Z|[+-][01]\d:[0-5]\d)?)?$' then
    return null;
  end if;
  v_day := substr(p_text, 9, 2);
  -- The 31st of a shorter month is no day.
  if extract(day from make_date(left(p_text, 4)::int, substr(p_text, 6, 2)::int, 1) + v_day - 1) <> v_day then
    return null;
  end if;
  return (p_text || case when length(p_text) = 10 then ' 00:00Z' when p_text ~ '(Z|[+-]\d\d:\d\d)$' then '' else 'Z' end)::timestamptz;
end $$;

create or replace function app.read_number_sql(p_text text) returns text language sql immutable set search_path = '' as $$
  select format($f$case when %1$s !~ '\S' then 0
    else substring(%1$s from '^\s*([+-]?(?:\d{1,100}(?:\.\d{0,100})?|\.\d{1,100}))\s*$')::float8 end$f$, p_text)
$$;

create or replace function app.condition_sql(p_table regclass, p_condition jsonb) returns text
language plpgsql stable set search_path = '' as $$
declare
  v_field constant text := p_condition ->> 'field';
  v_value constant text := app.json_words(p_condition -> 'value');
  v_wanted constant text := quote_literal(lower(v_value collate "und-x-icu"));
  v_number constant text := app.read_number_sql(quote_literal(v_value));
  v_column text;
  v_type text;
  v_text text := '''''';
  v_moment text;
  v_sql text;
begin
  select quote_ident(attname), case when typcategory = 'A' then 'list' else typname end into v_column, v_type
  from pg_attribute a join pg_type t on t.oid = a.atttypid
  where attrelid = p_table and attnum > 0 and not attisdropped
    and attname = case when v_field like 'custom\_fields.%' then 'custom_fields' else v_field end
    and has_column_privilege('authenticated', p_table, attnum, 'select');
  if v_field like 'custom\_fields.%' and v_type = 'jsonb' then
    v_text := format('app.json_words(r.custom_fields -> %L)', substr(v_field, 15));
  elsif v_column is not null then
    v_text := format(case
      when v_type = 'list' then 'coalesce(array_to_string(r.%s, '','', ''''), '''')'
      when v_type = 'jsonb' then 'app.json_words(r.%s)'
      when v_type in ('int2', 'int4', 'int8', 'numeric') then 'coalesce(trim_scale(r.%s::numeric)::text, '''')'
      when v_type in ('date', 'timestamptz') then 'coalesce(to_jsonb(r.%s) #>> ''{}'', '''')'
      else 'coalesce(r.%s::text, '''')'
    end, v_column);
  end if;
  v_moment := case v_type
    when 'timestamptz' then 'r.' || v_column
    when 'date' then format('r.%s::timestamp at time zone ''UTC''', v_column)
    else format('app.read_moment(%s)', v_text)
  end;

  v_sql := case p_condition ->> 'operator'
    when 'equals' then '%1$s = %2$s'
    when 'not_equals' then '%1$s <> %2$s'
    when 'contains' then 'strpos(%1$s, %2$s) > 0'
    when 'not_contains' then 'strpos(%1$s, %2$s) = 0'
    when 'starts_with' then 'starts_with(%1$s, %2$s)'
    when 'ends_with' then 'right(%1$s, length(%2$s)) = %2$s'
  end;
  if v_sql is not null then return format(v_sql, format('lower(%s collate "und-x-icu")', v_text), v_wanted); end if;

  v_sql := case p_condition ->> 'operator'
    when 'greater_than' then format('%s > %s', app.read_number_sql(v_text), v_number)
    when 'less_than' then format('%s < %s', app.read_number_sql(v_text), v_number)
    when 'between' then format('%s between %s and %s', app.read_number_sql(v_text), v_number,
      case when p_condition ->> 'value2' is null then v_number
        else app.read_number_sql(quote_literal(app.json_words(p_condition -> 'value2'))) end)
    when 'is_set' then v_text || ' <> '''''
    when 'is_not_set' then v_text || ' = '''''
    when 'before' then format('%s < %L::timestamptz', v_moment, app.read_moment(v_value))
    when 'after' then format('%s > %L::timestamptz', v_moment, app.read_moment(v_value))
    when 'in_last_days' then format('extract(epoch from now() - %s) / 86400 <= %s', v_moment, v_number)
    when 'not_in_last_days' then format('%s in ('''', ''0'', ''false'') or extract(epoch from now() - %s) / 86400 > %s',
      v_text, v_moment, v_number)
    else 'true'
  end;
  return format('coalesce(%s, false)', v_sql);
end $$;

create or replace function app.filter_groups(p_filter jsonb) returns setof jsonb language sql immutable set search_path = '' as $$
  select jsonb_array_elements(case when p_filter ? 'groups' then app.list(p_filter -> 'groups') else jsonb_build_array(p_filter) end)
$$;

create or replace function app.filter_sql(p_table regclass, p_filter jsonb) returns text
language sql stable set search_path = '' as $$
  select coalesce(string_agg(format('(%s)', conditions), ' and '), 'true')
  from app.filter_groups(p_filter) g, lateral (
    select string_agg(format('(%s)', app.condition_sql(p_table, c)), case g ->> 'logic' when 'or' then ' or ' else ' and ' end) as conditions
    from jsonb_array_elements(app.list(g -> 'conditions')) c
  ) joined
  where conditions is not null
$$;

create or replace function app.filter_gap(p_table regclass, p_filter jsonb) returns text
language sql stable set search_path = '' as $$
  with condition as (
    select c, c ->> 'operator' as operator, split_part(c ->> 'field', '.', 1) as field
    from app.filter_groups(p_filter) g, jsonb_array_elements(app.list(g -> 'conditions')) c
  )
  select case
    when not exists (select from condition) then 'This segment has no condition yet, so it would reach everyone.'
    else (
      select case
        when not exists (select from pg_attribute where attrelid = p_table and attname = field and attnum > 0
          and has_column_privilege('authenticated', p_table, attnum, 'select'))
          then format('This segment asks for “%s”, which nobody has.', c ->> 'field')
        when operator is null or operator <> all ('{equals,not_equals,contains,not_contains,starts_with,ends_with,greater_than,less_than,between,is_set,is_not_set,in_last_days,not_in_last_days,before,after}')
          then format('This segment has a condition that is not known here: “%s”.', operator)
        when operator not in ('is_set', 'is_not_set') and trim(app.json_words(c -> 'value')) = ''
          then format('A condition of this segment has no value: “%s”.', c ->> 'field')
      end as gap
      from condition order by gap limit 1
    )
  end
$$;

create or replace function app.open_mail(p_app text, p_told regproc, p_more regproc default null) returns void
language sql set search_path = '' as $$
  insert into app.mail_apps (app, told, more) values (p_app, p_told, p_more)
$$;

create or replace function public.wake_mail(p_at timestamptz default now()) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.due_work where kind = 'send-letters' and status = 'waiting' and due_at <= p_at) then return; end if;
  update public.due_work set due_at = p_at where kind = 'send-letters' and status = 'waiting';
  if not found then insert into public.due_work (kind, due_at) values ('send-letters', p_at); end if;
  notify due_work;
end $$;

select app.offer('public.wake_mail(timestamp with time zone)', 'service_role');

create or replace function app.send_letter(
  p_app text, p_workspace_id uuid, p_email text, p_mailing jsonb, p_answers text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_mailing uuid := gen_random_uuid();
  v_letter uuid;
begin
  perform public.count_letter(p_email, auth.uid());
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, plain, footer)
  select v_mailing, p_workspace_id, p_app, coalesce(can_leave, false), coalesce(is_automatic, false), coalesce(is_followed, false),
    from_name, from_email, reply_to, subject, html, plain, footer
  from jsonb_populate_record(null::public.mailings, p_mailing);
  insert into public.mail_letters (mailing_id, email, answers) values (v_mailing, trim(p_email), p_answers) returning id into v_letter;
  perform public.wake_mail();
  return v_letter;
end $$;

create or replace function app.is_suppressed(p_workspace_id uuid, p_email text) returns boolean
language sql stable set search_path = '' as $$
  select exists (
    select from public.heraldo_suppressions
    where workspace_id = p_workspace_id and coalesce(expires_at > now(), true)
      and (entry_type, value) in (('email', lower(trim(p_email))), ('domain', split_part(lower(trim(p_email)), '@', 2)))
  )
$$;

create or replace function app.domain_key(p_mailing public.mailings) returns text language sql immutable set search_path = '' as $$
  select p_mailing.workspace_id || ' ' || split_part(lower(p_mailing.from_email), '@', 2)
$$;

create or replace function app.room_today(p_mailing public.mailings) returns int language sql stable set search_path = '' as $$
  select coalesce((
    select s.per_day - coalesce((
      select count from app.mail_counts where key = app.domain_key(p_mailing) and since = date_trunc('day', now(), 'UTC')
    ), 0)
    from public.mail_senders s
    where s.workspace_id = p_mailing.workspace_id and s.address = split_part(lower(p_mailing.from_email), '@', 2)
  ), 1000000)
$$;

create or replace function public.claim_letters(p_most int, p_per_hour int default null, p_known uuid[] default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hour constant timestamptz := date_trunc('hour', now());
  v_room int := 1000000;
  v_room_for_many int := 1000000;
  v_waiting int;
  v_mailing public.mailings;
  v_letters jsonb;
begin
  -- Runners take turns here, or they would count the same room twice.
  perform pg_advisory_xact_lock(hashtext('claim_letters'));

  -- Whoever sent these disappeared. The server may have them, so nobody sends them again unasked.
  perform public.note_letters(lost) from (
    select jsonb_agg(jsonb_build_object('id', id, 'event', 'uncertain',
      'error', 'The connection to the mail server broke off. It may have sent this or not.')) as lost
    from public.mail_letters where status = 'sending' and due_at <= now()
  ) l where lost is not null;

  if p_per_hour is not null then
    select p_per_hour - coalesce(sum(count), 0) into v_room from app.mail_counts where key = 'server' and since = v_hour;
    v_room_for_many := v_room - ceil(p_per_hour / 10.0);
  end if;

  select count(*) into v_waiting from public.mail_letters l join public.mailings m on m.id = l.mailing_id
  where l.status = 'waiting' and l.due_at <= now() and m.status = 'active';
  if v_waiting < p_most and v_room_for_many > 0 then
    select * into v_mailing from public.mailings m
    where m.has_more and m.status = 'active' and app.room_today(m) > 0 order by m.served_at limit 1;
    if found then
      execute format('select %s($1, $2)', (select more from app.mail_apps where app = v_mailing.app))
        into v_mailing.has_more using v_mailing.id, least(p_most - v_waiting, v_room_for_many, app.room_today(v_mailing));
      update public.mailings set has_more = v_mailing.has_more, served_at = clock_timestamp() where id = v_mailing.id;
    end if;
  end if;

  -- Someone may have left since this was written.
  perform public.note_letters(gone) from (
    select jsonb_agg(jsonb_build_object('id', l.id, 'event', 'dropped', 'error', 'This address is on the suppression list.')) as gone
    from public.mail_letters l join public.mailings m on m.id = l.mailing_id
    where l.status = 'waiting' and l.due_at <= now() and m.can_leave and app.is_suppressed(m.workspace_id, l.email)
  ) l where gone is not null;

  with next as (
    select l.id, m.can_leave, row_number() over (partition by m.can_leave order by l.due_at) as place,
      row_number() over (partition by m.workspace_id, m.from_email order by l.due_at) as place_today, app.room_today(m) as room_today
    from public.mail_letters l join public.mailings m on m.id = l.mailing_id
    where l.status = 'waiting' and l.due_at <= now() and m.status = 'active'
  ), chosen as (
    select id from next
    where not can_leave or (place <= v_room_for_many and place_today <= room_today)
    order by can_leave, place limit greatest(least(p_most, v_room), 0)
  ), claimed as (
    update public.mail_letters l
    set status = 'sending', attempts = attempts + 1, due_at = now() + interval '3 minutes'
    from chosen where l.id = chosen.id
    returning l.id, l.mailing_id, l.email, l.fields, l.answers, l.mark
  ), counted as (
    insert into app.mail_counts as c (key, since, count)
    select 'server', v_hour, count(*) from claimed having count(*) > 0
    union all
    select app.domain_key(m), date_trunc('day', now(), 'UTC'), count(*)
    from claimed join public.mailings m on m.id = mailing_id where m.from_email is not null group by 1
    on conflict (key, since) do update set count = c.count + excluded.count
  )
  select jsonb_agg(to_jsonb(claimed)) into v_letters from claimed;

  if v_letters is not null then
    -- Should this runner disappear, another one goes on.
    perform public.wake_mail(now() + interval '1 minute');
    return jsonb_build_object('letters', v_letters, 'mailings', (
      select coalesce(jsonb_agg(to_jsonb(m) || jsonb_build_object('is_proven', exists (
        select from public.mail_senders s
        where s.workspace_id = m.workspace_id and s.proven_at is not null
          and s.address in (lower(m.from_email), split_part(lower(m.from_email), '@', 2))
      ))), '[]')
      from public.mailings m
      where m.id <> all (p_known) and m.id in (select (l ->> 'mailing_id')::uuid from jsonb_array_elements(v_letters) l)
    ));
  end if;
  delete from app.mail_counts where since < now() - interval '2 days';
  return jsonb_build_object('letters', '[]'::jsonb, 'mailings', '[]'::jsonb, 'next', (
    select min(at) from (
      select greatest(l.due_at, now() + interval '1 minute') as at
      from public.mail_letters l join public.mailings m on m.id = l.mailing_id
      where l.status = 'sending' or l.status = 'waiting' and m.status = 'active'
      union all
      select now() + interval '1 minute' from public.mailings where has_more and status = 'active'
    ) t
  ));
end $$;

select app.offer('public.claim_letters(int,int,uuid[])', 'service_role');

create or replace function public.note_letters(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e
    ), settled as (
      update public.mail_letters l set
        status = case event when 'held' then 'waiting' when 'later' then case when attempts < 6 then 'waiting' else 'failed' end else event end,
        attempts = attempts - (event = 'held')::int,
        due_at = case event
          when 'held' then now() + interval '2 minutes'
          when 'later' then now() + interval '5 minutes' * power(3, attempts - 1)
          else now() end,
        error = e ->> 'error',
        fields = case when event in ('sent', 'failed', 'dropped') then null else fields end
      from event
      where l.id = event.id and l.status in ('waiting', 'sending')
        and event in ('sent', 'later', 'held', 'failed', 'uncertain', 'dropped')
      returning l.mailing_id, l.email, case when event = 'later' then l.status else event end as event, e
    ), echoed as (
      update public.mail_letters l set echoes = echoes + 1
      from (select distinct on (id) * from event) event
      -- A reader's program may load a picture again and again.
      where l.id = event.id and event in ('opened', 'clicked', 'bounced', 'complained', 'left', 'replied')
        and (echoes < 200 or event in ('complained', 'left'))
      returning l.mailing_id, l.email, event, e
    ), known as (
      select * from settled where event <> 'waiting' union all select * from echoed
    ), suppressed as (
      insert into public.heraldo_suppressions as s (workspace_id, value, reason, source)
      select distinct on (1, 2) m.workspace_id, lower(trim(k.email)),
        case k.event when 'left' then 'unsubscribed' when 'complained' then 'complaint' else 'hard_bounce' end,
        case when k.event in ('left', 'complained') then 'reader' else 'delivery' end
      from known k join public.mailings m on m.id = k.mailing_id
      where k.event in ('left', 'complained') or k.event in ('failed', 'bounced') and k.e ->> 'bounce' = 'hard'
      on conflict (workspace_id, entry_type, value) do update
        set reason = excluded.reason, source = excluded.source, expires_at = null
        where excluded.source = 'reader'
    )
    select a.told, jsonb_agg(k.e || jsonb_build_object('event', k.event)) as events
    from known k join public.mailings m on m.id = k.mailing_id join app.mail_apps a on a.app = m.app
    group by a.told
  loop
    execute format('select %s($1)', v.told) using v.events;
  end loop;
end $$;

select app.offer('public.note_letters(jsonb)', 'service_role');

create or replace function public.find_letter(p_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('mark', l.mark, 'email', l.email, 'workspace_id', m.workspace_id, 'app', m.app, 'can_leave', m.can_leave)
  from public.mail_letters l join public.mailings m on m.id = l.mailing_id where l.id = p_id
$$;

select app.offer('public.find_letter(uuid)', 'service_role');

create or replace function public.wake_mailbox(p_after int) returns void language sql security definer set search_path = '' as $$
  insert into public.due_work (kind, due_at)
  select 'read-returned-mail', now() + p_after * interval '1 second'
  where not exists (select from public.due_work where kind = 'read-returned-mail' and status = 'waiting')
$$;

select app.offer('public.wake_mailbox(int)', 'service_role');

create or replace function public.note_returned_mail(p_mailbox text, p_validity text, p_last_uid bigint, p_events jsonb default '[]')
returns void language plpgsql security definer set search_path = '' as $$
begin
  insert into public.mailbox_places as p (mailbox, validity, last_uid) values (p_mailbox, p_validity, p_last_uid)
  on conflict (mailbox) do update set validity = excluded.validity, last_uid = excluded.last_uid
    where p.validity <> excluded.validity or p.last_uid < excluded.last_uid;
  if found then perform public.note_letters(p_events); end if;
end $$;

select app.offer('public.note_returned_mail(text,text,bigint,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
