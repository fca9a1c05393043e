-- Whose each deleted id, key, link and public name was. Without a place, nobody gets it again.
create table app.former_ids (
  key uuid not null,
  records regclass not null,
  place uuid,
  noted_at timestamptz not null default now(),
  primary key (key, records)
);
create index on app.former_ids (records, place, noted_at);

-- The mailing that asks the readers of an audience whether they want it.
create table app.heraldo_confirmations (
  mailing_id uuid primary key default gen_random_uuid(),
  audience_id uuid not null unique references public.heraldo_audiences (id) on delete cascade
);
insert into app.heraldo_confirmations (mailing_id, audience_id)
select a.id, a.id from public.heraldo_audiences a join public.mailings m on m.id = a.id and m.workspace_id = a.workspace_id
where m.app = 'heraldo-confirm';

alter table public.assistra_automation_rules add constraint few_conditions
  check (case jsonb_typeof(conditions) when 'array' then jsonb_array_length(conditions) <= 200 else true end) not valid;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.heraldo_confirm_mailing(heraldo_audiences,boolean);

drop function app.heraldo_more_to_confirm(uuid,integer);

drop function orphaned_files(text);

create or replace function app.require_few_conditions(p_filter jsonb) returns void language plpgsql immutable set search_path = '' as $$
begin
  if (select sum(jsonb_array_length(app.list(g -> 'conditions'))) from app.filter_groups(p_filter) g) > 200 then
    raise exception 'These are too many conditions: a filter can have 200 of them.' using errcode = 'PT422';
  end if;
end $$;

create or replace function app.filter_sql(p_table regclass, p_filter jsonb) returns text
language sql stable set search_path = '' as $$
  select app.require_few_conditions(p_filter);
  select coalesce(string_agg(format('(%s)', conditions), ' and '), 'true')
  from app.filter_groups(p_filter) g, lateral (
    select string_agg(format('(%s)', app.condition_sql(p_table, c)), case g ->> 'logic' when 'or' then ' or ' else ' and ' end) as conditions
    from jsonb_array_elements(app.list(g -> 'conditions')) c
  ) joined
  where conditions is not null
$$;

create or replace function app.place_sql(p_table regclass) returns text language sql stable set search_path = '' as $$
  with place as (
    select quote_ident(a.attname) as name, a.attnotnull, row_number() over (
      order by a.attname = 'workspace_id' desc, a.attname = 'company_id' desc, part.is_person, a.attnum) as n
    from pg_attribute a left join lateral (
      select k.confrelid = 'auth.users'::regclass as is_person from pg_constraint k
      where k.conrelid = p_table and k.confrelid <> p_table and k.contype = 'f' and k.confdeltype = 'c' and a.attnum = any (k.conkey)
      order by 1 limit 1
    ) part on true
    where a.attrelid = p_table and a.attnum > 0 and not a.attisdropped and a.attname <> 'id' and a.atttypid = 'uuid'::regtype
      and (a.attname in ('workspace_id', 'company_id') or part.is_person is not null)
  )
  select coalesce((select name from place where attnotnull order by n limit 1),
    (select 'coalesce(' || string_agg(name, ', ' order by n) || ')' from place))
$$;

create or replace function app.keep_former(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_place constant text := app.place_sql(p_table);
  v_column name;
begin
  if v_place is null then return; end if;
  for v_column in
    select distinct a.attname from pg_index i join pg_attribute a on a.attrelid = i.indrelid and a.attnum = i.indkey[0]
    where i.indrelid = p_table and i.indisunique and i.indnkeyatts = 1 and a.atttypid = case a.attname when 'id' then 'uuid'::regtype else 'text'::regtype end
  loop
    perform app.note_former(p_table, v_column, v_place);
  end loop;
end $$;

create or replace function app.never_again(p_table regclass) returns void language sql set search_path = '' as $$
  select app.note_former(p_table, 'id', 'null::uuid')
$$;

create or replace function app.note_former(p_table regclass, p_column name, p_place text) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create or replace trigger former_%1$s_noted after delete on %2$s referencing old table as former_rows
    for each statement execute function app.note_former_rows(%1$L, %3$L)', p_column, p_table, p_place);
  execute format('create or replace trigger former_%1$s_refused after insert on %2$s referencing new table as new_rows
    for each statement execute function app.refuse_former_rows(%1$L, %3$L)', p_column, p_table, p_place);
  execute format('create or replace trigger former_%1$s_left after update of %1$I on %2$s for each row
    when (new.%1$I is distinct from old.%1$I) execute function app.leave_former(%1$L, %3$L)', p_column, p_table, p_place);
end $$;

create or replace function app.former_keys(p_rows text, p_column text, p_place text) returns text
language sql immutable set search_path = '' as $$
  select format('(select %s as key, %s as place from %s) r',
    case p_column when 'id' then 'id' else format('md5(%L || %I)::uuid', p_column || ' ', p_column) end, p_place, p_rows)
$$;

create or replace function app.note_keys(p_keys text) returns text language sql immutable set search_path = '' as $$
  select format('insert into app.former_ids (key, records, place) select key, $1, place from %s where key is not null
    on conflict (key, records) do update set place = excluded.place, noted_at = excluded.noted_at', p_keys)
$$;

create or replace function app.refuse_keys(p_keys text) returns text language sql immutable set search_path = '' as $$
  select format('select app.refuse_former() from %s join app.former_ids f on f.key = r.key and f.records = $1
    where f.place is null or f.place is distinct from r.place limit 1', p_keys)
$$;

create or replace function app.refuse_former() returns void language plpgsql set search_path = '' as $$
begin
  raise exception 'This id, key or name belonged to something that was deleted. Take another one.' using errcode = '42501';
end $$;

create or replace function app.note_former_rows() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_place uuid;
  v_count int;
begin
  if not exists (select from former_rows) then return null; end if;
  execute app.note_keys(app.former_keys('former_rows', tg_argv[0], tg_argv[1])) using tg_relid;
  get diagnostics v_count = row_count;

  -- Where rows come and go without end, the latest of each place are enough. They are counted now and then.
  if random() < v_count / 10000.0 then
    execute format('select %s from former_rows group by 1 order by count(*) desc limit 1', tg_argv[1]) into v_place;
    delete from app.former_ids where records = tg_relid and place = v_place and noted_at < (
      select noted_at from app.former_ids where records = tg_relid and place = v_place order by noted_at desc offset 100000 limit 1);
  end if;
  return null;
end $$;

create or replace function app.refuse_former_rows() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Quicker than what follows, and almost always the end of it.
  if tg_argv[0] = 'id' then
    if not exists (select from new_rows n join app.former_ids f on f.key = n.id and f.records = tg_relid) then return null; end if;
  end if;
  execute app.refuse_keys(app.former_keys('new_rows', tg_argv[0], tg_argv[1])) using tg_relid;
  return null;
end $$;

create or replace function app.leave_former() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_keys constant text := app.former_keys(format('jsonb_populate_record(null::%s, $2)', tg_relid::regclass), tg_argv[0], tg_argv[1]);
begin
  execute app.refuse_keys(v_keys) using tg_relid, to_jsonb(new);
  execute app.note_keys(v_keys) using tg_relid, to_jsonb(old);
  return null;
end $$;

create or replace function app.make_tokens(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare v_column name;
begin
  for v_column in
    select a.attname from pg_attribute a join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
    where a.attrelid = p_table and a.attname like '%token' and a.attgenerated = '' and pg_get_expr(d.adbin, d.adrelid) like '%gen_random_uuid()%'
  loop
    execute format('create or replace trigger make_%1$s before insert or update of %1$I on %2$s for each row
      when (current_user in (''anon'', ''authenticated'')) execute function app.make_token(%1$L)', v_column, p_table);
  end loop;
end $$;

create or replace function app.make_token() returns trigger language plpgsql set search_path = '' as $$
begin
  return jsonb_populate_record(new, jsonb_build_object(tg_argv[0], case tg_op
    when 'INSERT' then replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '')
    else to_jsonb(old) ->> tg_argv[0] end));
end $$;

create or replace function app.limit_time(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create or replace trigger in_time before insert or update or delete on %s for each row
    when (clock_timestamp() > statement_timestamp() + interval ''4 seconds'') execute function app.end_long_statement()', p_table);
  execute format('create or replace trigger still_in_time after insert or update or delete on %s for each row
    execute function app.end_long_statement()', p_table);
end $$;

create or replace function app.end_long_statement() returns trigger language plpgsql set search_path = '' as $$
begin
  if clock_timestamp() > statement_timestamp() + interval '4 seconds'
    and nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'role' in ('anon', 'authenticated')
    and clock_timestamp() > statement_timestamp() + coalesce(nullif(current_setting('app.patience', true), ''), '4 seconds')::interval
  then
    raise exception 'This takes too long at once. Nothing of it was stored: try it in smaller parts.' using errcode = '57014';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.lock_table(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('alter table %s enable row level security', p_table);
  execute format('revoke all on %s from anon', p_table);
  execute format('grant select, insert, update, delete on %s to authenticated', p_table);
  execute format('grant all on %s to service_role', p_table);
  perform app.stamp(p_table);
  perform app.make_tokens(p_table);
  perform app.keep_former(p_table);
  perform app.limit_time(p_table);
end $$;

create or replace function app.keep_people_apart() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.department_id is not null and (tg_op = 'INSERT' or new.department_id is distinct from old.department_id)
    and not exists (select from public.crewden_departments where id = new.department_id and workspace_id = new.workspace_id) then
    raise exception 'This department no longer exists.' using errcode = '23503';
  end if;
  if new.manager_id is not null and (tg_op = 'INSERT' or new.manager_id is distinct from old.manager_id) then
    perform pg_advisory_xact_lock(hashtextextended('managers ' || new.workspace_id, 0));
    if not exists (select from public.crewden_employees where id = new.manager_id and workspace_id = new.workspace_id) and new.manager_id <> new.id then
      raise exception 'This manager no longer exists.' using errcode = '23503';
    elsif exists (
      with recursive above (id) as (
        select new.manager_id union select e.manager_id from above a join public.crewden_employees e on e.id = a.id where e.manager_id is not null)
      select from above where id = new.id
    ) then
      raise exception '% would be their own manager, by way of others.', new.first_name using errcode = '23514';
    end if;
  end if;
  return new;
end $$;

create or replace function app.keep_addresses_apart() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_address text;
begin
  perform pg_advisory_xact_lock(hashtextextended('people ' || id, 0)) from (select distinct workspace_id as id from changed order by 1) w;
  execute format('select trim(n.email) from %s n join public.crewden_employees e
    on e.workspace_id = n.workspace_id and lower(trim(e.email)) = lower(trim(n.email)) and e.id <> n.id where trim(n.email) <> %L limit 1',
    case tg_op when 'INSERT' then 'changed'
      else '(select n.* from changed n join former o using (id) where lower(trim(n.email)) is distinct from lower(trim(o.email)))' end, '') into v_address;
  if v_address is not null then
    raise exception 'Somebody with the address % is here already.', v_address using errcode = '23505';
  end if;
  return null;
end $$;

create or replace function app.heraldo_confirm_mailing(p_audience public.heraldo_audiences, p_has_more boolean) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_mailing uuid;
begin
  insert into app.heraldo_confirmations (audience_id) values (p_audience.id)
  on conflict (audience_id) do update set audience_id = excluded.audience_id returning mailing_id into v_mailing;
  insert into public.mailings (id, workspace_id, app, is_automatic, has_more, from_name, from_email, subject, html, footer)
  select v_mailing, p_audience.workspace_id, 'heraldo-confirm', true, p_has_more, w.from_name, w.from_email,
    'Please confirm your subscription',
    '<p>Hello,</p><p>you were added to “{{audience}}”. Please confirm that you want these emails:</p><p><a href="{{page_url}}">Yes, send them to me</a></p><p>If not, do nothing: this list won''t write to you.</p>',
    nullif(concat_ws(E'\n', nullif(s.company_name, ''), nullif(s.company_address, '')), '')
  from public.heraldo_sender(p_audience.workspace_id) w left join public.heraldo_settings s on s.workspace_id = p_audience.workspace_id
  on conflict (id) do update set has_more = mailings.has_more or p_has_more, status = 'active',
    from_name = excluded.from_name, from_email = excluded.from_email, footer = excluded.footer;
  return v_mailing;
end $$;

create or replace function app.heraldo_asked_audience(p_mailing_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select audience_id from app.heraldo_confirmations where mailing_id = p_mailing_id
$$;

create or replace function app.heraldo_more_to_confirm(p_mailing_id uuid, p_most int) returns boolean
language plpgsql set search_path = '' as $$
declare
  v_audience constant uuid := app.heraldo_asked_audience(p_mailing_id);
  v_next constant uuid[] := array(
    select subscriber_id from public.heraldo_audience_subscribers
    where audience_id = v_audience and confirmed_at is null and asked_at is null order by subscriber_id limit p_most);
begin
  update public.heraldo_audience_subscribers set asked_at = now() where audience_id = v_audience and subscriber_id = any (v_next);
  insert into public.mail_letters (mailing_id, email, fields)
  select p_mailing_id, r.email, jsonb_build_object('audience', a.name)
  from public.heraldo_subscribers r join public.heraldo_audiences a on a.id = v_audience
  where r.id = any (v_next) and r.unsubscribed_at is null and not app.is_suppressed(r.workspace_id, r.email)
    and (select l.id from public.mail_letters l where l.mailing_id = p_mailing_id and lower(l.email) = lower(r.email) limit 1) is null;
  return cardinality(v_next) = p_most;
end $$;

create or replace function public.heraldo_reader_page(p_letter_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('email', l.email, 'company', coalesce(nullif(s.company_name, ''), w.name), 'sections', s.preference_sections,
    'asks_to_confirm', exists (select from public.heraldo_audience_subscribers a where a.audience_id = app.heraldo_asked_audience(m.id) and a.subscriber_id = r.id and a.confirmed_at is null),
    'has_left', app.is_suppressed(m.workspace_id, l.email) or r.unsubscribed_at is not null,
    'preferences', (select to_jsonb(p) - 'workspace_id' - 'subscriber_id' from public.heraldo_subscriber_preferences p where p.subscriber_id = r.id))
  from public.mail_letters l join public.mailings m on m.id = l.mailing_id join public.workspaces w on w.id = m.workspace_id
    left join public.heraldo_settings s on s.workspace_id = m.workspace_id
    left join public.heraldo_subscribers r on r.workspace_id = m.workspace_id and lower(r.email) = lower(l.email)
  where l.id = p_letter_id limit 1
$$;

select app.offer('public.heraldo_reader_page(uuid)', 'service_role');

create or replace function public.heraldo_save_choices(p_letter_id uuid, p_choices jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace uuid;
  v_email text;
  v_reader uuid;
begin
  select m.workspace_id, lower(l.email) into v_workspace, v_email
  from public.mail_letters l join public.mailings m on m.id = l.mailing_id where l.id = p_letter_id;
  select id into v_reader from public.heraldo_subscribers where workspace_id = v_workspace and lower(email) = v_email limit 1;
  -- Both come from the owner of the address alone.
  if (p_choices ->> 'back')::boolean or (p_choices ->> 'confirm')::boolean then
    delete from public.heraldo_suppressions where workspace_id = v_workspace and entry_type = 'email' and value = v_email and source = 'reader';
    update public.heraldo_subscribers set unsubscribed_at = null, lifecycle_stage = 'reactivated' where id = v_reader and unsubscribed_at is not null;
  end if;
  if (p_choices ->> 'confirm')::boolean then
    delete from app.heraldo_unconfirmed where subscriber_id = v_reader;
    update public.heraldo_audience_subscribers set confirmed_at = now()
    where subscriber_id = v_reader and confirmed_at is null
      and audience_id = (select app.heraldo_asked_audience(mailing_id) from public.mail_letters where id = p_letter_id);
  end if;
  if p_choices ? 'frequency' or p_choices ? 'categories' or p_choices ? 'email_enabled' then
    insert into public.heraldo_subscriber_preferences as p (subscriber_id, workspace_id, email_enabled, sms_enabled, push_enabled, frequency, categories)
    select v_reader, v_workspace, coalesce((p_choices ->> 'email_enabled')::boolean, true), coalesce((p_choices ->> 'sms_enabled')::boolean, true),
      coalesce((p_choices ->> 'push_enabled')::boolean, true), p_choices ->> 'frequency',
      case when jsonb_typeof(p_choices -> 'categories') = 'array' then array(select jsonb_array_elements_text(p_choices -> 'categories')) end
    where v_reader is not null
    on conflict (subscriber_id) do update set email_enabled = excluded.email_enabled, sms_enabled = excluded.sms_enabled,
      push_enabled = excluded.push_enabled, frequency = excluded.frequency, categories = excluded.categories, updated_at = now();
  end if;
end $$;

select app.offer('public.heraldo_save_choices(uuid,jsonb)', 'service_role');

create or replace function app.heraldo_ask_to_confirm(p_audience public.heraldo_audiences, p_email text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.heraldo_suppressions where workspace_id = p_audience.workspace_id and source <> 'reader' and coalesce(expires_at > now(), true)
      and (entry_type, value) in (('email', p_email), ('domain', split_part(p_email, '@', 2)))) then return; end if;
  perform public.count_letter(p_email, null, p_audience.workspace_id, 'audience ' || p_audience.id, 10000);
  insert into public.mail_letters (mailing_id, email, fields) values (app.heraldo_confirm_mailing(p_audience, false), p_email, jsonb_build_object('audience', p_audience.name));
  perform public.wake_mail();
exception when sqlstate 'PT429' then
  -- They have been asked several times already, which nobody else learns here.
  null;
end $$;

create or replace function public.orphaned_files(p_area text default null, p_workspace_id uuid default null) returns table (bucket text, path text)
language sql stable security definer set search_path = '' as $$
  select f.bucket, f.path from app.stored_files() f join app.stored_folders() d using (bucket, owner, folder)
  where d.is_orphan and (d.area = p_area or d.owner = p_workspace_id::text) order by f.path limit 500
$$;

select app.offer('public.orphaned_files(text,uuid)', 'service_role');

create or replace function app.remove_files() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('workspace-files', jsonb_build_object('workspace_id', old.id), now(), old.id::text);
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.make_tokens(oid), app.keep_former(oid), app.limit_time(oid) from pg_class
where relnamespace = 'public'::regnamespace and relkind in ('r', 'p') order by relname;
select app.never_again('public.workspaces'), app.never_again('public.crewden_employees');

create trigger remove_files after delete on public.workspaces for each row execute function app.remove_files();

-- It was made anew, and is known here by its place in the catalogue.
update app.mail_apps set more = 'app.heraldo_more_to_confirm' where app = 'heraldo-confirm';

create trigger keep_addresses after insert on public.crewden_employees referencing new table as changed
  for each statement execute function app.keep_addresses_apart();
create trigger keep_changed_addresses after update on public.crewden_employees referencing old table as former new table as changed
  for each statement execute function app.keep_addresses_apart();
