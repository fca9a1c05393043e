-- Who gets a newsletter is settled when it starts, and only what a review was asked for can be approved.

-- The readers of a sending, in the order of their ids, each row up to "last_id".
create table app.heraldo_recipients (
  job_id uuid not null references public.heraldo_send_jobs (id) on delete cascade,
  last_id uuid not null,
  reader_ids uuid[] not null,
  primary key (job_id, last_id)
);

-- Set once a review was asked for.
alter table public.heraldo_campaigns add column needs_approval boolean not null default false;
update public.heraldo_campaigns c set needs_approval = true
where exists (select from public.heraldo_approvals where campaign_id = c.id);
-- What exactly the review was asked for; not known of those that were asked for before.
alter table public.heraldo_approvals add column asked_digest text;

-- One index finds a mailing's letters, and among them the one to an address.
drop index public.mail_letters_mailing_id_idx;
create index on public.mail_letters (mailing_id, lower(email));
-- When a list that asks first wrote to a reader.
alter table public.heraldo_audience_subscribers add column asked_at timestamptz;
update public.heraldo_audience_subscribers a set asked_at = joined_at
from public.heraldo_subscribers r
where r.id = a.subscriber_id and a.confirmed_at is null
  and (select l.id from public.mail_letters l where l.mailing_id = a.audience_id and lower(l.email) = lower(r.email) limit 1) is not null;
create index on public.heraldo_audience_subscribers (audience_id, subscriber_id) where confirmed_at is null and asked_at is null;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function heraldo_daily(uuid);

drop function app.room_today(mailings);

drop function claim_letters(integer,integer,uuid[]);

drop function app.heraldo_count_readers(heraldo_campaigns);

drop function app.heraldo_wants(uuid,text[]);

drop function app.heraldo_reached_sql(heraldo_campaigns,jsonb);

create or replace function app.read_number_sql(p_text text) returns text language sql immutable set search_path = '' as $$
  select format($f$case when %1$s !~ '\S' then 0
    when length(%1$s) <= 100 then substring(%1$s from '^\s*([+-]?(?:\d+(?:\.\d*)?|\.\d+))\s*$')::float8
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
  v_amount text;
  v_moment text;
  v_sql text;
begin
  select quote_ident(attname), case when typcategory = 'A' then 'list' else typname end into v_column, v_type
  from pg_attribute a join pg_type t on t.oid = a.atttypid
  where attrelid = p_table and attnum > 0 and not attisdropped
    and attname = case when v_field like 'custom\_fields.%' then 'custom_fields' else v_field end
    and has_column_privilege('authenticated', p_table, attnum, 'select');
  if v_field like 'custom\_fields.%' and v_type = 'jsonb' then
    -- As app.json_words has them, without a call for each of fifty thousand rows.
    v_text := format($f$case coalesce(jsonb_typeof(r.custom_fields -> %1$L), 'null') when 'null' then '' when 'string' then r.custom_fields ->> %1$L
      when 'number' then trim_scale((r.custom_fields ->> %1$L)::numeric)::text else app.json_words(r.custom_fields -> %1$L) end$f$, substr(v_field, 15));
  elsif v_column is not null then
    v_text := format(case
      when v_type = 'list' then 'coalesce(array_to_string(r.%s, '','', ''''), '''')'
      when v_type = 'jsonb' then 'app.json_words(r.%s)'
      when v_type in ('int2', 'int4', 'int8', 'numeric') then 'coalesce(trim_scale(r.%s::numeric)::text, '''')'
      when v_type in ('date', 'timestamptz') then 'coalesce(to_jsonb(r.%s) #>> ''{}'', '''')'
      else 'coalesce(r.%s::text, '''')'
    end, v_column);
  end if;
  v_amount := case when v_type in ('int2', 'int4', 'int8', 'numeric') then format('coalesce(r.%s, 0)::float8', v_column) else app.read_number_sql(v_text) end;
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
    when 'greater_than' then format('%s > %s', v_amount, v_number)
    when 'less_than' then format('%s < %s', v_amount, v_number)
    when 'between' then format('%s between %s and %s', v_amount, v_number,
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

create or replace function app.room_today(p_mailing public.mailings, p_people_per_day int) returns int language sql stable set search_path = '' as $$
  select least(coalesce((
    select s.per_day - coalesce((
      select count from app.mail_counts where key = app.domain_key(p_mailing) and since = date_trunc('day', now(), 'UTC')
    ), 0)
    from public.mail_senders s
    where s.workspace_id = p_mailing.workspace_id and s.address = split_part(lower(p_mailing.from_email), '@', 2)
  ), 1000000), (
    select greatest(coalesce(p_people_per_day, reach.per_day) - coalesce((
      select count from app.mail_counts where key = 'many by ' || reach.writer and since = date_trunc('day', now(), 'UTC')
    ), 0), 0)
    from app.reach_of(p_mailing.workspace_id) reach
    where exists (select from app.mail_apps where app = p_mailing.app and more is not null)
      and (p_people_per_day is not null or not exists (
        select from public.workspaces w join public.user_roles u on u.user_id = w.created_by and u.role = 'super_admin'
        where w.id = p_mailing.workspace_id))
  ))
$$;

create or replace function public.claim_letters(
  p_most int, p_per_hour int default null, p_known uuid[] default '{}', p_people_per_day int default null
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

  -- Whoever sent these disappeared. The server may have them, so nobody sends them again unasked.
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
      v_room_today := greatest(app.room_today(v_mailing, p_people_per_day), 0);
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
    select id, workspace_id, from_email, can_leave, app.room_today(m, p_people_per_day) as room_today
    from public.mailings m where m.status = 'active' and m.id in (select mailing_id from waiting)
  ), next as (
    select l.id, m.can_leave, row_number() over (partition by m.can_leave order by l.due_at) as place,
      row_number() over (partition by m.workspace_id, m.from_email order by l.due_at) as place_today, m.room_today
    from waiting l join mailing m on m.id = l.mailing_id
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
      select case when v_room_for_many > 0 and app.room_today(m, p_people_per_day) > 0 then now() else now() + interval '5 minutes' end
      from public.mailings m where has_more and status = 'active'
    ) t
  ));
end $$;

select app.offer('public.claim_letters(int,int,uuid[],int)', 'service_role');

create or replace function app.reach_of(p_workspace_id uuid, out writer text, out per_day int) language sql stable set search_path = '' as $$
  select coalesce(created_by || ' within days ' || young_for, id::text), case young_for when 2 then 50 when 7 then 200 when 30 then 1000 else 10000 end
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
  select writer, per_day into v_writer, v_per_day from app.reach_of(p_workspace_id);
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
      raise exception '% Try again in an hour.', v.reason using errcode = 'PT429', detail = 'throttled';
    end if;
  end loop;

  if v_age is null or v_is_member then return; end if;
  delete from app.people_reached where day < current_date;
  insert into app.people_reached (writer, day, address) values (v_writer, current_date, v_address) on conflict do nothing;
  if not found then return; end if;
  select count(*) into v_count from app.people_reached where writer = v_writer and day = current_date;
  if v_count > coalesce(p_per_day, v_per_day) then
    raise exception 'Your workspace has written to very many people today. The others can be written to tomorrow.'
      using errcode = 'PT429', detail = 'throttled';
  end if;
end $$;

select app.offer('public.count_letter(text,uuid,uuid,text,int)', 'service_role');

create or replace function app.heraldo_write_letters(p_workspace_id uuid, p_campaign_id uuid, p_mailing jsonb, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_mailing constant uuid := md5(p_campaign_id || p_mailing::text)::uuid;
begin
  select * into strict v_campaign from public.heraldo_campaigns where id = p_campaign_id and workspace_id = p_workspace_id;
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, footer, pictures)
  select v_mailing, v_campaign.workspace_id, 'heraldo', true, true, true, from_name, from_email, reply_to, subject, html, footer, pictures
  from jsonb_populate_record(null::public.mailings, p_mailing) on conflict (id) do nothing;
  execute format($f$
    with reached as (
      select r.id, r.email, c.id as contact_id from public.heraldo_automation_contacts c join public.heraldo_subscribers r on r.id = c.subscriber_id
      where c.id = any ($1) and %s and %s
    ), send as (
      insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email, contact_id)
      select $2, $3, id, email, contact_id from reached on conflict do nothing returning id, subscriber_id
    )
    insert into public.mail_letters (id, mailing_id, email, fields)
    select send.id, $4, reader.email, app.heraldo_fields(reader, $5)
    from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id $f$, app.heraldo_reached_sql(v_campaign), app.heraldo_meant_sql(v_campaign))
    using p_ids, v_campaign.workspace_id, v_campaign.id, v_mailing, app.heraldo_rules_of(v_campaign);
  perform public.wake_mail();
end $$;

create or replace function app.heraldo_guard_campaign() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    if old.status not in ('draft', 'archived') or old.sent_at is not null then
      raise exception 'A campaign that went out stays, with what it brought. Archive it instead.' using errcode = 'PT409';
    end if;
    return old;
  end if;
  if tg_op = 'INSERT' then
    new.status := 'draft';
    new.sent_at := null;
    new.needs_approval := false;
    return new;
  end if;
  if (new.status, new.sent_at, new.needs_approval) is distinct from (old.status, old.sent_at, old.needs_approval) then
    raise exception 'Start, pause or archive a campaign to change where it stands.' using errcode = '42501';
  end if;
  if (old.status in ('sending', 'paused') or old.sent_at is not null) and app.heraldo_digest(new) <> app.heraldo_digest(old) then
    raise exception 'This campaign is on its way already. Duplicate it to write another.' using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function app.heraldo_gap(p_campaign public.heraldo_campaigns) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  select * into v_review from public.heraldo_approvals where campaign_id = p_campaign.id order by requested_at desc limit 1;
  return case
    when p_campaign.channel <> 'email' then 'Only email campaigns can be sent.'
    when p_campaign.is_automatic then 'An automation sends this email.'
    when p_campaign.status not in ('draft', 'scheduled', 'sending', 'cancelled') then 'This campaign went out already.'
    when trim(coalesce(p_campaign.subject, '')) = '' then 'Write a subject line first.'
    when jsonb_array_length(app.list(p_campaign.content -> 'blocks')) = 0 then 'Write something first: the email is empty.'
    when not exists (select from public.heraldo_settings where workspace_id = p_campaign.workspace_id
      and trim(company_name) <> '' and trim(company_address) <> '')
      then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    -- Taking the request back doesn't undo that somebody else has to agree.
    when v_review.status <> 'approved' or v_review.id is null and p_campaign.needs_approval then 'A review was asked for, and nobody has approved it yet.'
    when v_review.approved_digest <> app.heraldo_reviewed_digest(p_campaign) then 'This changed after it was approved. Ask for another review.'
    else coalesce(app.heraldo_test_gap(p_campaign),
      (select app.filter_gap('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id))
  end;
end $$;

create or replace function app.heraldo_count_readers(p_campaign public.heraldo_campaigns, p_most int default null) returns int
language plpgsql stable security definer set search_path = '' as $$
declare v_count int;
begin
  -- A value, not "not exists": as a join without fresh statistics, it compares every reader with every letter.
  execute format('select count(*) from (select from (%s) r where %s and %s
    and (select s.id from public.heraldo_sends s where s.campaign_id = $2 and lower(s.email) = lower(r.email) limit 1) is null limit $3) found',
    app.heraldo_source(p_campaign), app.heraldo_reached_sql(p_campaign), app.heraldo_meant_sql(p_campaign))
    into v_count using p_campaign.workspace_id, p_campaign.id, p_most;
  return v_count;
end $$;

create or replace function app.heraldo_start_sending(p_campaign_id uuid, p_at timestamptz) returns public.heraldo_send_jobs
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_job public.heraldo_send_jobs;
  v_gap text;
begin
  select * into v_campaign from public.heraldo_campaigns where id = p_campaign_id for update;
  select * into v_job from public.heraldo_send_jobs
  where campaign_id = p_campaign_id and status in ('queued', 'preparing', 'sending', 'paused');
  if found then return v_job; end if;

  v_gap := coalesce(app.heraldo_gap(v_campaign),
    case when app.heraldo_count_readers(v_campaign, 1) = 0 then 'There is nobody to write to: no reader of this list can be reached.' end);
  if v_gap is not null then raise exception '%', v_gap using errcode = 'PT409'; end if;

  insert into public.heraldo_send_jobs (workspace_id, campaign_id, send_mode, scheduled_at)
  values (v_campaign.workspace_id, p_campaign_id, case when p_at is null then 'now' else 'scheduled' end, p_at) returning * into v_job;
  if p_at is null then
    update public.heraldo_campaigns set status = 'sending', schedule = null where id = p_campaign_id;
  else
    update public.heraldo_campaigns set status = 'scheduled',
      schedule = jsonb_build_object('scheduled_at', p_at, 'send_mode', 'scheduled') where id = p_campaign_id;
    insert into public.heraldo_scheduled_sends (workspace_id, campaign_id, campaign_name, scheduled_at, audience_size)
    values (v_campaign.workspace_id, p_campaign_id, v_campaign.name, p_at, app.heraldo_count_readers(v_campaign))
    on conflict (campaign_id) where status = 'scheduled' do update set scheduled_at = excluded.scheduled_at;
    perform app.heraldo_notify(v_campaign.workspace_id, 'campaign_scheduled', 'Campaign scheduled: ' || v_campaign.name, null, p_campaign_id);
  end if;
  perform public.schedule_work('heraldo-send', jsonb_build_object('job_id', v_job.id), coalesce(p_at, now()), v_job.id::text);
  return v_job;
end $$;

create or replace function public.heraldo_prepare_job(p_job_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_gap text;
begin
  select * into v_job from public.heraldo_send_jobs where id = p_job_id and status in ('queued', 'preparing') for update;
  if not found then return false; end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id for update;
  if v_job.status = 'preparing' then return app.heraldo_settle_readers(v_job, v_campaign); end if;

  -- Planned days ago: it may have changed since.
  v_gap := app.heraldo_gap(v_campaign);
  if v_gap is not null then
    perform public.heraldo_fail_job(p_job_id, v_gap);
    return false;
  end if;
  update public.heraldo_send_jobs set status = 'preparing', rules = app.heraldo_rules_of(v_campaign) where id = p_job_id;
  update public.heraldo_campaigns set status = 'sending' where id = v_job.campaign_id;
  return true;
end $$;

select app.offer('public.heraldo_prepare_job(uuid)', 'service_role');

create or replace function public.heraldo_begin_job(p_job_id uuid, p_mailing jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
begin
  update public.heraldo_send_jobs j set status = 'sending', started_at = now(), last_subscriber = default,
    waves = case when exists (
      select from public.mail_senders s where s.workspace_id = j.workspace_id and s.per_day is not null
        and s.address = split_part(lower(p_mailing ->> 'from_email'), '@', 2)) then '{80,60,40,20,0}' else '{0}'::int[] end
  where id = p_job_id and status = 'preparing' returning * into v_job;
  if not found then return; end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, has_more, from_name, from_email, reply_to, subject, html, footer, pictures)
  select p_job_id, v_job.workspace_id, 'heraldo', true, true, true, true, from_name, from_email, reply_to, subject, html, footer, pictures
  from jsonb_populate_record(null::public.mailings, p_mailing);
  perform app.heraldo_begin_test(v_job, v_campaign);
  perform app.heraldo_end_plan(v_job.campaign_id, true);
  perform public.wake_mail();
end $$;

select app.offer('public.heraldo_begin_job(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_fail_job(p_job_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_job public.heraldo_send_jobs;
begin
  update public.heraldo_send_jobs set status = 'failed', error_message = p_reason, completed_at = now()
  where id = p_job_id and status in ('queued', 'preparing') returning * into v_job;
  if not found then return; end if;
  delete from app.heraldo_recipients where job_id = p_job_id;
  update public.heraldo_campaigns set status = case when sent_at is null then 'draft' else 'cancelled' end, schedule = null
  where id = v_job.campaign_id;
  perform app.heraldo_end_plan(v_job.campaign_id, false);
  perform app.heraldo_tell(v_job.campaign_id, v_job.created_by, 'failed', 'Campaign not sent', p_reason);
end $$;

select app.offer('public.heraldo_fail_job(uuid,text)', 'service_role');

create or replace function public.heraldo_change_campaign(p_campaign_id uuid, p_action text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_job public.heraldo_send_jobs;
  v_to text;
  v_label text;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  select * into v_job from public.heraldo_send_jobs
  where campaign_id = p_campaign_id and status in ('queued', 'preparing', 'sending', 'paused') for update;

  case p_action
    when 'pause' then v_to := 'paused'; v_label := 'Campaign paused';
    when 'resume' then v_to := 'sending'; v_label := 'Campaign resumed';
    when 'cancel' then v_to := case when v_job.started_at is null and v_campaign.sent_at is null then 'draft' else 'cancelled' end; v_label := 'Sending cancelled';
    when 'archive' then v_to := 'archived'; v_label := 'Campaign archived';
    when 'restore' then v_to := case when v_campaign.sent_at is null then 'draft'
      when (select status from public.heraldo_send_jobs where campaign_id = p_campaign_id order by created_at desc limit 1) in ('cancelled', 'failed') then 'cancelled'
      else 'sent' end; v_label := 'Campaign restored';
    else raise exception 'Invalid action' using errcode = '22023';
  end case;
  if p_action = 'pause' and v_job.status is distinct from 'sending' or p_action = 'resume' and v_job.status is distinct from 'paused'
    or p_action = 'cancel' and v_job.id is null or p_action = 'restore' and v_campaign.status <> 'archived' then
    raise exception 'This campaign has moved on meanwhile.' using errcode = 'PT409';
  end if;

  if p_action in ('pause', 'resume') then
    update public.heraldo_send_jobs set status = v_to, paused_at = case p_action when 'pause' then now() end where id = v_job.id;
    update public.mailings set status = case p_action when 'pause' then 'paused' else 'active' end where id = any (app.heraldo_mailings(v_job.id));
    perform app.heraldo_move_test(v_job.id, p_action);
    if p_action = 'resume' then perform public.wake_mail(); end if;
  elsif v_job.id is not null then
    update public.heraldo_send_jobs set status = 'cancelled', completed_at = now() where id = v_job.id;
    update public.mailings set status = 'ended', has_more = false where id = any (app.heraldo_mailings(v_job.id));
    perform app.heraldo_move_test(v_job.id, p_action);
    delete from public.heraldo_sends s using public.mail_letters l where l.mailing_id = any (app.heraldo_mailings(v_job.id)) and l.status = 'waiting' and s.id = l.id;
    delete from public.mail_letters where mailing_id = any (app.heraldo_mailings(v_job.id)) and status = 'waiting';
    delete from app.heraldo_recipients where job_id = v_job.id;
    perform app.heraldo_end_plan(p_campaign_id, false);
  end if;
  -- What reached its first readers has gone out, however it ended.
  update public.heraldo_campaigns set status = v_to,
    sent_at = case when p_action in ('cancel', 'archive') and v_job.started_at is not null then now() else sent_at end,
    schedule = case when v_to = 'draft' then null else schedule end where id = p_campaign_id;
  insert into public.heraldo_campaign_events (workspace_id, campaign_id, event_type, title, description, metadata)
  values (v_campaign.workspace_id, p_campaign_id, 'status_change', v_label, 'Status changed to ' || v_to,
    jsonb_build_object('action', p_action, 'new_status', v_to));
  return v_label;
end $$;

select app.offer('public.heraldo_change_campaign(uuid,text)', 'authenticated');

create or replace function public.heraldo_ask_for_review(
  p_campaign_id uuid, p_reviewer_email text default null, p_priority text default 'normal', p_notes text default null, p_checklist jsonb default '[]'
) returns public.heraldo_approvals language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_review public.heraldo_approvals;
  v_reviewer uuid;
  v_digest text;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) and status = 'draft';
  if not found then raise exception 'Only a draft can be reviewed, and an editor asks for it.' using errcode = '42501'; end if;
  if p_reviewer_email is not null then
    select m.user_id into v_reviewer from public.workspace_members m join public.profiles p on p.user_id = m.user_id
    where m.workspace_id = v_campaign.workspace_id and lower(p.email) = lower(trim(p_reviewer_email))
      and app.role_rank(m.role) >= app.role_rank('editor') and m.user_id <> auth.uid();
    if not found then raise exception 'The reviewer must be another editor of this workspace.' using errcode = 'PT409'; end if;
  end if;
  v_digest := app.heraldo_reviewed_digest(v_campaign);
  -- Nobody needs to answer for an older text any more.
  delete from public.heraldo_approvals where campaign_id = p_campaign_id and status in ('pending', 'in_review') and asked_digest <> v_digest;
  update public.heraldo_campaigns set needs_approval = true where id = p_campaign_id;
  insert into public.heraldo_approvals (workspace_id, campaign_id, campaign_name, requested_by, requester_id, reviewer_id, reviewer_email, priority, submission_notes, checklist, asked_digest)
  values (v_campaign.workspace_id, p_campaign_id, v_campaign.name,
    coalesce((select display_name from public.profiles where user_id = auth.uid()), ''), auth.uid(), v_reviewer, lower(trim(p_reviewer_email)),
    p_priority, nullif(trim(p_notes), ''), app.list(p_checklist), v_digest)
  returning * into v_review;
  perform app.heraldo_tell(p_campaign_id, v_reviewer, 'review', 'Please review', v_review.submission_notes);
  return v_review;
end $$;

select app.offer('public.heraldo_ask_for_review(uuid,text,text,text,jsonb)', 'authenticated');

create or replace function public.heraldo_review(
  p_id uuid, p_status text, p_comment text default null, p_checklist jsonb default null, p_seen timestamptz default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_review public.heraldo_approvals;
  v_campaign public.heraldo_campaigns;
  v_digest text;
begin
  select * into v_review from public.heraldo_approvals where id = p_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace review its campaigns.' using errcode = '42501'; end if;
  if p_status not in ('approved', 'changes_requested', 'in_review') then raise exception 'Invalid decision' using errcode = '22023'; end if;
  if v_review.requester_id = auth.uid() then
    raise exception 'Somebody else has to review what you asked for.' using errcode = '42501';
  end if;
  if p_status = 'approved' then
    select * into v_campaign from public.heraldo_campaigns where id = v_review.campaign_id for update;
    v_digest := app.heraldo_reviewed_digest(v_campaign);
    if date_trunc('milliseconds', v_campaign.updated_at) > p_seen then
      raise exception 'This campaign has changed since you opened it. Look at it again.' using errcode = 'PT409';
    elsif p_seen is null and v_digest <> v_review.asked_digest then
      raise exception 'This campaign has changed since the review was asked for. Open it, and decide beside it.' using errcode = 'PT409';
    end if;
  end if;
  update public.heraldo_approvals set status = p_status, reviewed_at = now(), reviewer_comment = nullif(trim(p_comment), ''),
    reviewer_id = auth.uid(), reviewer_email = (select email from public.profiles where user_id = auth.uid()),
    checklist = coalesce(app.list(p_checklist), checklist), approved_digest = v_digest
  where id = p_id;
  perform app.heraldo_tell(v_review.campaign_id, v_review.requester_id, 'review',
    case p_status when 'approved' then 'Approved' when 'changes_requested' then 'Changes requested' else 'In review' end, nullif(trim(p_comment), ''));
end $$;

select app.offer('public.heraldo_review(uuid,text,text,jsonb,timestamp with time zone)', 'authenticated');

create or replace function public.heraldo_withdraw_review(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  delete from public.heraldo_approvals where id = p_id and status in ('pending', 'in_review')
    and (requester_id = auth.uid() and workspace_id = any (app.my_workspaces('editor')) or workspace_id = any (app.my_workspaces('admin')))
  returning * into v_review;
  if not found then raise exception 'Only an open request can be taken back, by whoever asked or an admin.' using errcode = '42501'; end if;
  if v_review.requester_id is distinct from auth.uid() then
    update public.heraldo_campaigns set needs_approval = false where id = v_review.campaign_id;
  end if;
end $$;

select app.offer('public.heraldo_withdraw_review(uuid)', 'authenticated');

create or replace function app.heraldo_settle_readers(p_job public.heraldo_send_jobs, p_campaign public.heraldo_campaigns) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_part uuid[];
  v_found uuid[];
begin
  execute format('select array_agg(id order by id) from (%s and r.id > $2 order by r.id limit 1000) r', app.heraldo_source(p_campaign))
    into v_part using p_campaign.workspace_id, p_job.last_subscriber;
  if v_part is null then return false; end if;
  execute format('select array_agg(r.id order by r.id) from public.heraldo_subscribers r where r.id = any ($1) and %s and %s
    and (select s.id from public.heraldo_sends s where s.campaign_id = $2 and lower(s.email) = lower(r.email) limit 1) is null',
    app.heraldo_reached_sql(p_campaign), app.heraldo_meant_sql(p_campaign)) into v_found using v_part, p_campaign.id;
  insert into app.heraldo_recipients (job_id, last_id, reader_ids)
  select p_job.id, v_found[cardinality(v_found)], v_found where v_found is not null;
  update public.heraldo_send_jobs set last_subscriber = v_part[cardinality(v_part)],
    total_recipients = total_recipients + coalesce(cardinality(v_found), 0) where id = p_job.id;
  return true;
end $$;

create or replace function app.heraldo_more(p_job_id uuid, p_most int) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_reached text;
  v_part uuid[];
  v_found uuid[];
  v_last uuid;
  v_tried uuid[];
  v_written int;
  v_top constant uuid := '00000000-0000-0000-0000-000000000000';
begin
  select * into strict v_job from public.heraldo_send_jobs where id = p_job_id for update;
  select * into strict v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  if p_most = 0 then
    update public.heraldo_send_jobs set error_message = 'The limit for a day is reached. The others get it as soon as there is room again.'
    where id = p_job_id;
    return true;
  end if;
  v_reached := app.heraldo_reached_sql(v_campaign);
  select array_agg(v.id order by variant_label) into v_tried
  from public.heraldo_ab_variants v join public.heraldo_ab_tests t on t.id = v.test_id where t.job_id = p_job_id;
  if v_job.test_left > 0 then
    p_most := least(p_most, v_job.test_left);
  elsif v_job.waves <> '{0}' then
    v_reached := v_reached || format(' and r.engagement_score >= %s', v_job.waves[1]);
  end if;
  if v_tried is not null or v_job.waves <> '{0}' then
    -- The list is gone through several times.
    v_reached := v_reached || format(' and (select min(s.id::text) from public.heraldo_sends s where s.campaign_id = %L and lower(s.email) = lower(r.email)) is null', v_campaign.id);
  end if;

  -- A row of the list is looked at in one go, also when few of it are meant.
  select array(select id from unnest(reader_ids) id where id > v_job.last_subscriber) into v_part
  from app.heraldo_recipients where job_id = p_job_id and last_id > v_job.last_subscriber order by last_id limit 1;
  if v_part is not null then
    execute format('select array(select r.id from public.heraldo_subscribers r where r.id = any ($1) and %s order by r.id limit $2)', v_reached)
      into v_found using v_part, p_most;
    v_last := case when cardinality(v_found) = p_most then v_found[p_most] else (select id from unnest(v_part) id order by id desc limit 1) end;
    update public.heraldo_send_jobs set last_subscriber = v_last where id = p_job_id;
  end if;

  with send as (
    insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email, variant_id)
    select workspace_id, v_campaign.id, id, email,
      -- Each subject line in turn. The list's order says nothing about its readers.
      case when v_job.test_left > 0 then v_tried[1 + (12000000 - v_job.test_left + row_number() over (order by id)) % array_length(v_tried, 1)] end
    from public.heraldo_subscribers where id = any (v_found)
    on conflict do nothing returning id, subscriber_id, variant_id
  ), letter as (
    insert into public.mail_letters (id, mailing_id, email, fields)
    select send.id, coalesce(send.variant_id, chosen.id, p_job_id), reader.email, app.heraldo_fields(reader, v_job.rules)
    from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id
    left join public.heraldo_ab_variants chosen on chosen.id = any (v_tried) and chosen.is_chosen
    returning 1
  )
  select count(*) into v_written from letter;

  if v_job.test_left > 0 then
    update public.heraldo_send_jobs set test_left = test_left - v_written where id = p_job_id;
    if v_written = v_job.test_left or v_last is null and v_job.has_turned then
      perform app.heraldo_await_winner(p_job_id);
      return false;
    elsif v_last is null then
      update public.heraldo_send_jobs set has_turned = true, last_subscriber = v_top where id = p_job_id;
    end if;
    return true;
  elsif v_last is null and array_length(v_job.waves, 1) > 1 then
    update public.heraldo_send_jobs set waves = waves[2:], last_subscriber = v_top where id = p_job_id;
    return true;
  end if;
  if v_last is null then perform app.heraldo_finish(p_job_id, false); end if;
  return v_last is not null;
end $$;

create or replace function app.heraldo_reached_sql(p_campaign public.heraldo_campaigns) returns text
language sql stable set search_path = '' as $$
  select format('r.unsubscribed_at is null and r.bounce_type is distinct from ''hard''
    and (select s.id from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''email''
      and s.value = lower(r.email) and coalesce(s.expires_at > now(), true)) is null
    and (select s.id from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''domain''
      and s.value = split_part(lower(r.email), ''@'', 2) and coalesce(s.expires_at > now(), true)) is null
    and coalesce((select bool_or(a.confirmed_at is not null) or bool_and(a.joined_at <> r.created_at)
      from public.heraldo_audience_subscribers a where a.subscriber_id = r.id), true)
    and coalesce((select app.heraldo_wants(p, %L) from public.heraldo_subscriber_preferences p where p.subscriber_id = r.id), true)',
    app.heraldo_topics_of(p_campaign))
$$;

create or replace function app.heraldo_meant_sql(p_campaign public.heraldo_campaigns) returns text
language sql stable set search_path = '' as $$
  select coalesce((select app.filter_sql('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id), 'true')
$$;

create or replace function app.heraldo_wants(p public.heraldo_subscriber_preferences, p_topics text[]) returns boolean
language sql stable set search_path = '' as $$
  select p.email_enabled and (p.categories is null or p_topics = '{}' or p.categories && p_topics) and not exists (
    select from public.heraldo_sends where subscriber_id = p.subscriber_id
      and sent_at > now() - case
        when p.frequency ~* 'dai' then interval '20 hours' when p.frequency ~* 'week' then interval '6 days'
        when p.frequency ~* 'month' then interval '27 days' when p.frequency ~* 'important' then interval '60 days' else interval '0' end
  )
$$;

create or replace function app.heraldo_finish(p_job_id uuid, p_has_more boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare v_job public.heraldo_send_jobs;
begin
  if p_has_more or exists (select from public.mail_letters where mailing_id = any (app.heraldo_mailings(p_job_id)) and status in ('waiting', 'sending'))
    or exists (select from public.heraldo_ab_tests where job_id = p_job_id and status in ('running', 'paused')) then return; end if;
  update public.heraldo_send_jobs set status = 'completed', completed_at = now(), total_recipients = processed, error_message = null
  where id = p_job_id and status = 'sending' returning * into v_job;
  if not found then return; end if;
  update public.mailings set status = 'ended', has_more = false where id = any (app.heraldo_mailings(p_job_id));
  delete from app.heraldo_recipients where job_id = p_job_id;
  update public.heraldo_campaigns set status = 'sent', sent_at = now() where id = v_job.campaign_id;
  perform app.heraldo_tell(v_job.campaign_id, v_job.created_by, 'sent', 'Campaign sent',
    format('%s of %s readers got it.', v_job.sent, v_job.processed));
  perform app.tell_webhooks('heraldo', v_job.workspace_id, 'campaign.sent', jsonb_build_object('campaign', jsonb_build_object('id', id, 'name', name), 'sent', v_job.sent))
  from public.heraldo_campaigns where id = v_job.campaign_id;
end $$;

create or replace function app.heraldo_more_to_confirm(p_audience_id uuid, p_most int) returns boolean
language plpgsql set search_path = '' as $$
declare
  v_next constant uuid[] := array(
    select subscriber_id from public.heraldo_audience_subscribers
    where audience_id = p_audience_id and confirmed_at is null and asked_at is null order by subscriber_id limit p_most);
begin
  update public.heraldo_audience_subscribers set asked_at = now() where audience_id = p_audience_id and subscriber_id = any (v_next);
  insert into public.mail_letters (mailing_id, email, fields)
  select p_audience_id, r.email, jsonb_build_object('audience', a.name)
  from public.heraldo_subscribers r join public.heraldo_audiences a on a.id = p_audience_id
  where r.id = any (v_next) and r.unsubscribed_at is null and not app.is_suppressed(r.workspace_id, r.email)
    and (select l.id from public.mail_letters l where l.mailing_id = p_audience_id and lower(l.email) = lower(r.email) limit 1) is null;
  return cardinality(v_next) = p_most;
end $$;

create or replace function public.heraldo_daily(p_workspace_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_segment public.heraldo_segments;
  v_rule public.heraldo_engagement_rules;
  v_count int;
  v_most int := 0;
begin
  for v_rule in select * from public.heraldo_engagement_rules where workspace_id = p_workspace_id and is_active loop
    v_most := greatest(v_most, app.heraldo_run_rule(v_rule));
  end loop;
  if v_most > 0 then return true; end if;

  insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes)
  select p_workspace_id, d.date, count(*) filter (where created_at < ends and coalesce(unsubscribed_at >= ends, true)),
    count(*) filter (where created_at >= starts and created_at < ends),
    count(*) filter (where unsubscribed_at >= starts and unsubscribed_at < ends)
  from (
    select day::date as date, day at time zone zone as starts, (day + interval '1 day') at time zone zone as ends
    from app.workspace_zone(p_workspace_id) zone, date_trunc('day', now() at time zone zone - interval '1 day') day
  ) d left join public.heraldo_subscribers s on s.workspace_id = p_workspace_id
  group by d.date on conflict (workspace_id, date) do nothing;

  for v_segment in select * from public.heraldo_segments where workspace_id = p_workspace_id and is_smart loop
    execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s',
      app.filter_sql('public.heraldo_subscribers', v_segment.conditions)) into v_count using p_workspace_id;
    update public.heraldo_segments set match_count = v_count, last_refreshed_at = now() where id = v_segment.id;
  end loop;

  perform app.heraldo_report(p_workspace_id);
  -- Whoever never confirmed isn't waited for any longer.
  update public.heraldo_automation_contacts set status = 'exited'
  where workspace_id = p_workspace_id and status = 'waiting' and due_at is null and entered_at < now() - interval '30 days';
  delete from app.heraldo_visits where hour < now() - interval '30 days';
  delete from app.heraldo_message_fields where created_at < now() - interval '7 days';

  perform app.heraldo_plan(p_workspace_id) where exists (select from public.heraldo_subscribers where workspace_id = p_workspace_id);
  return false;
end $$;

select app.offer('public.heraldo_daily(uuid)', 'service_role');

create or replace function app.heraldo_run_rule(p_rule public.heraldo_engagement_rules) returns int
language plpgsql set search_path = '' as $$
declare
  v_filter constant jsonb := jsonb_build_object('logic', 'and', 'conditions', jsonb_build_array(
    jsonb_build_object('field', p_rule.trigger_field, 'operator', p_rule.operator, 'value', p_rule.threshold)));
  v_ids uuid[];
begin
  -- One that is unfinished would act on everyone.
  if app.filter_gap('public.heraldo_subscribers', v_filter) is not null then return 0; end if;
  execute format('select array(select r.id from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s
    and not exists (select from app.heraldo_rule_acts a where a.rule_id = $2 and a.subscriber_id = r.id
      and a.acted_at > now() - greatest($3 * interval ''1 day'', interval ''12 hours'')) limit 1000)',
    app.filter_sql('public.heraldo_subscribers', v_filter)) into v_ids using p_rule.workspace_id, p_rule.id, least(p_rule.cooldown_days, 36500);
  update public.heraldo_subscribers set
    tags = case p_rule.action_type when 'add_tag' then array_remove(tags, p_rule.action_value) || p_rule.action_value
      when 'remove_tag' then array_remove(tags, p_rule.action_value) else tags end,
    lifecycle_stage = case p_rule.action_type when 'set_stage' then p_rule.action_value else lifecycle_stage end
  where id = any (v_ids);
  insert into app.heraldo_rule_acts (rule_id, subscriber_id) select p_rule.id, unnest(v_ids)
  on conflict (rule_id, subscriber_id) do update set acted_at = now();
  update public.heraldo_engagement_rules set last_run_at = now() where id = p_rule.id;
  return coalesce(array_length(v_ids, 1), 0);
end $$;
set check_function_bodies = on;
-- End of the functions.

-- Sendings that are under way have the rest of their readers settled now.
do $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
begin
  for v_job in select * from public.heraldo_send_jobs where status in ('sending', 'paused') loop
    select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
    update public.heraldo_send_jobs set total_recipients = processed where id = v_job.id;
    while app.heraldo_settle_readers(v_job, v_campaign) loop
      select * into v_job from public.heraldo_send_jobs where id = v_job.id;
    end loop;
    update public.heraldo_send_jobs set last_subscriber = default where id = v_job.id;
  end loop;
end $$;
-- Now settled by the readers themselves.
alter table public.heraldo_send_jobs drop column conditions;
