-- Pictures that travel with each letter, where readers couldn't load them from here.
alter table public.mailings add column pictures jsonb;

-- Whether any of a mailing's letters is still open.
create index on public.mail_letters (mailing_id) where status in ('waiting', 'sending');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function heraldo_import_rows(uuid,uuid,jsonb,text[],text,jsonb,uuid);

create or replace function app.send_letter(
  p_app text, p_workspace_id uuid, p_email text, p_mailing jsonb, p_answers text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_mailing uuid := gen_random_uuid();
  v_letter uuid;
begin
  -- People may write to each other as they like, machines may not.
  perform public.count_letter(case when (p_mailing ->> 'is_automatic')::boolean then p_email end, auth.uid());
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, plain, footer)
  select v_mailing, p_workspace_id, p_app, coalesce(can_leave, false), coalesce(is_automatic, false), coalesce(is_followed, false),
    from_name, from_email, reply_to, subject, html, plain, footer
  from jsonb_populate_record(null::public.mailings, p_mailing);
  insert into public.mail_letters (mailing_id, email, answers) values (v_mailing, trim(p_email), p_answers) returning id into v_letter;
  perform public.wake_mail();
  return v_letter;
end $$;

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
      begin
        execute format('select %s($1, $2)', (select more from app.mail_apps where app = v_mailing.app))
          into v_mailing.has_more using v_mailing.id, least(p_most - v_waiting, v_room_for_many, app.room_today(v_mailing));
      exception when others then
        -- One app's fault must not keep everybody's mail waiting.
        raise warning 'The mailing % was stopped: %', v_mailing.id, sqlerrm;
        update public.mailings set status = 'paused' where id = v_mailing.id;
      end;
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
      -- An app may look through many before it finds the next one who is meant.
      select case when v_room_for_many > 0 and app.room_today(m) > 0 then now() else now() + interval '5 minutes' end
      from public.mailings m where has_more and status = 'active'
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
    select m.app, jsonb_agg(k.e || jsonb_build_object('event', k.event)) as events
    from known k join public.mailings m on m.id = k.mailing_id
    group by m.app
  loop
    begin
      perform public.tell_of_letters(v.app, v.events);
    exception when others then
      -- What became of the letters is written down either way; the app hears of it later.
      raise warning '% could not be told of its letters: %', v.app, sqlerrm;
      perform public.schedule_work('tell-of-letters', to_jsonb(v), now() + interval '1 minute');
    end;
  end loop;
end $$;

select app.offer('public.note_letters(jsonb)', 'service_role');

create or replace function public.tell_of_letters(p_app text, p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  execute format('select %s($1)', (select told from app.mail_apps where app = p_app)) using p_events;
end $$;

select app.offer('public.tell_of_letters(text,jsonb)', 'service_role');

create or replace function public.heraldo_begin_job(p_job_id uuid, p_mailing jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_gap text;
begin
  select * into v_job from public.heraldo_send_jobs where id = p_job_id and status = 'queued' for update;
  if not found then return; end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id for update;
  -- Planned days ago: it may have changed since.
  v_gap := app.heraldo_gap(v_campaign);
  if v_gap is not null then
    perform public.heraldo_fail_job(p_job_id, v_gap);
    return;
  end if;

  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, has_more, from_name, from_email, reply_to, subject, html, footer, pictures)
  select p_job_id, v_job.workspace_id, 'heraldo', true, true, true, true, from_name, from_email, reply_to, v_campaign.subject, html, footer, pictures
  from jsonb_populate_record(null::public.mailings, p_mailing);
  update public.heraldo_send_jobs set status = 'sending', started_at = now(), total_recipients = app.heraldo_count_readers(v_campaign) where id = p_job_id;
  update public.heraldo_campaigns set status = 'sending' where id = v_job.campaign_id;
  perform app.heraldo_end_plan(v_job.campaign_id, true);
  perform public.wake_mail();
end $$;

select app.offer('public.heraldo_begin_job(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_reader_history(p_workspace_id uuid) returns table (
  id uuid, email text, first_name text, last_name text, sends int, opens int, clicks int, last_engaged_at timestamptz,
  first_half numeric, second_half numeric
) language sql stable set search_path = '' as $$
  with latest as (
    select subscriber_id, max(sent_at) as sent_at
    from (select subscriber_id, sent_at from public.heraldo_sends
      where workspace_id = p_workspace_id and sent_at is not null order by sent_at desc limit 2000) s
    where subscriber_id is not null group by 1 order by 2 desc limit 500
  ), placed as (
    select s.*, row_number() over (partition by s.subscriber_id order by s.sent_at, s.id) as place, count(*) over (partition by s.subscriber_id) as n
    from latest join public.heraldo_sends s on s.subscriber_id = latest.subscriber_id where s.sent_at is not null
  )
  select r.id, r.email, r.first_name, r.last_name, count(*)::int, count(opened_at)::int, count(clicked_at)::int, max(coalesce(clicked_at, opened_at)),
    avg((opened_at is not null)::int) filter (where place <= n / 2), avg((opened_at is not null)::int) filter (where place > n / 2)
  from placed join public.heraldo_subscribers r on r.id = placed.subscriber_id
  where r.unsubscribed_at is null group by r.id
$$;

select app.offer('public.heraldo_reader_history(uuid)', 'authenticated');

create or replace function public.heraldo_shared_readers(p_workspace_id uuid) returns table (audience_a uuid, audience_b uuid, shared int)
language sql stable set search_path = '' as $$
  select a.audience_id, b.audience_id, count(*)::int
  from public.heraldo_audience_subscribers a
  join public.heraldo_audience_subscribers b on b.subscriber_id = a.subscriber_id and b.audience_id > a.audience_id
  where a.workspace_id = p_workspace_id group by 1, 2
$$;

select app.offer('public.heraldo_shared_readers(uuid)', 'authenticated');

create or replace function public.heraldo_import_rows(
  p_workspace_id uuid, p_job jsonb, p_columns text[], p_mode text, p_rows jsonb, p_job_id uuid default null, p_audience_id uuid default null
) returns table (job_id uuid, imported int, updated int) language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_imported int;
  v_updated int;
  v_audience public.heraldo_audiences;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can import readers.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_rows) > 500 then raise exception 'These are too many rows at once.' using errcode = 'PT413'; end if;
  job_id := p_job_id;
  if job_id is null then
    insert into public.heraldo_import_jobs (workspace_id, name, source, file_name, file_size, audience_name, tag_imports, total_rows, created_by)
    select p_workspace_id, coalesce(name, file_name, 'Import'), coalesce(source, 'csv'), file_name, coalesce(file_size, 0),
      (select a.name from public.heraldo_audiences a where a.id = p_audience_id), coalesce(tag_imports, '{}'), coalesce(total_rows, 0), auth.uid()
    from jsonb_populate_record(null::public.heraldo_import_jobs, p_job) returning id into job_id;
  elsif not exists (select from public.heraldo_import_jobs where id = p_job_id and workspace_id = p_workspace_id and status = 'processing') then
    raise exception 'This import has ended.' using errcode = 'PT409';
  end if;

  with row as (
    select * from jsonb_to_recordset(p_rows) as r (email text, first_name text, last_name text, phone text, tags text[], custom_fields jsonb)
  ), changed as (
    update public.heraldo_subscribers s set
      first_name = case when 'first_name' = any (p_columns) and (p_mode = 'overwrite' or row.first_name <> '') then nullif(row.first_name, '') else s.first_name end,
      last_name = case when 'last_name' = any (p_columns) and (p_mode = 'overwrite' or row.last_name <> '') then nullif(row.last_name, '') else s.last_name end,
      phone = case when 'phone' = any (p_columns) and (p_mode = 'overwrite' or row.phone <> '') then nullif(row.phone, '') else s.phone end,
      tags = case when p_mode = 'overwrite' and 'tags' = any (p_columns) then coalesce(row.tags, '{}')
        else s.tags || array(select t from unnest(row.tags) t where t <> all (s.tags)) end,
      custom_fields = s.custom_fields || coalesce(row.custom_fields, '{}')
    from row where s.workspace_id = p_workspace_id and lower(s.email) = row.email and p_mode <> 'skip'
    returning s.id
  ), added as (
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields)
    select p_workspace_id, email, nullif(first_name, ''), nullif(last_name, ''), nullif(phone, ''), coalesce(tags, '{}'), coalesce(custom_fields, '{}')
    from row where not exists (select from public.heraldo_subscribers s where s.workspace_id = p_workspace_id and lower(s.email) = row.email)
    on conflict do nothing returning id
  )
  select (select count(*) from added), (select count(*) from changed), array(select id from added union all select id from changed)
  into v_imported, v_updated, v_ids;

  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    -- Also those who were here before, which the way of the import doesn't change.
    perform app.heraldo_join(v_audience, array(
      select s.id from public.heraldo_subscribers s join jsonb_to_recordset(p_rows) as r (email text) on lower(s.email) = r.email
      where s.workspace_id = p_workspace_id)) where v_audience.id is not null;
  end if;
  imported := v_imported + v_updated;
  updated := v_updated;
  update public.heraldo_import_jobs j set imported = j.imported + v_imported + v_updated, updated = j.updated + v_updated,
    duplicates = j.duplicates + jsonb_array_length(p_rows) - v_imported - v_updated where id = job_id;
  return next;
end $$;

select app.offer('public.heraldo_import_rows(uuid,jsonb,text[],text,jsonb,uuid,uuid)', 'authenticated');

create or replace function public.heraldo_tags(p_workspace_id uuid) returns table (name text, subscriber_count int)
language sql stable set search_path = '' as $$
  select tag, count(*)::int from public.heraldo_subscribers, unnest(tags) tag
  where workspace_id = p_workspace_id group by tag order by 2 desc, 1 limit 1000
$$;

select app.offer('public.heraldo_tags(uuid)', 'authenticated');

create or replace function public.heraldo_change_tag(p_workspace_id uuid, p_from text, p_to text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := nullif(trim(p_to), '');
  v_count int;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can do that.' using errcode = '42501';
  end if;
  if v_to = p_from then return 0; end if;
  update public.heraldo_subscribers set tags = case when v_to is null or v_to = any (tags) then array_remove(tags, p_from) else array_replace(tags, p_from, v_to) end
  where id in (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_from] limit 300);
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.heraldo_change_tag(uuid,text,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
