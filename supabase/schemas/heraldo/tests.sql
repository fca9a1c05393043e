-- The subject lines that a campaign tries: its own and those of its test. Fewer than two are no test.
create or replace function app.heraldo_tried_subjects(p_campaign public.heraldo_campaigns) returns text[]
language sql immutable set search_path = '' as $$
  select coalesce(array_agg(subject order by n), '{}') from (
    select trim(p_campaign.subject) as subject, 0 as n
    union all
    select trim(value), n from jsonb_array_elements_text(app.list(p_campaign.ab_config -> 'subjects')) with ordinality e (value, n)
    where coalesce((p_campaign.ab_config ->> 'is_on')::boolean, false)
  ) s where subject <> ''
$$;

-- Why a campaign's test can't begin, or null.
create or replace function app.heraldo_test_gap(p_campaign public.heraldo_campaigns) returns text
language sql immutable set search_path = '' as $$
  select case
    when not coalesce((p_campaign.ab_config ->> 'is_on')::boolean, false) then null
    when array_length(app.heraldo_tried_subjects(p_campaign), 1) < 2 then 'A test needs a second subject line.'
    when array_length(app.heraldo_tried_subjects(p_campaign), 1) > 4 then 'A test tries four subject lines at most.'
    when coalesce((p_campaign.ab_config ->> 'sample_percent')::numeric, 50) not between 1 and 100
      or coalesce((p_campaign.ab_config ->> 'hours')::numeric, 4) not between 1 and 168 then 'A test takes 1 to 100 % of the readers, and 1 to 168 hours.'
  end
$$;

-- Sets up the test of a campaign that begins: one mailing for each of its subject lines.
create or replace function app.heraldo_begin_test(p_job public.heraldo_send_jobs, p_campaign public.heraldo_campaigns) returns void
language plpgsql set search_path = '' as $$
declare
  v_config constant jsonb := p_campaign.ab_config;
  v_subjects constant text[] := app.heraldo_tried_subjects(p_campaign);
  v_test public.heraldo_ab_tests;
begin
  if coalesce(array_length(v_subjects, 1), 0) < 2 then return; end if;
  insert into public.heraldo_ab_tests (workspace_id, campaign_id, job_id, name, winner_criteria, test_sample_percent, test_duration_hours)
  values (p_job.workspace_id, p_campaign.id, p_job.id, p_campaign.name, case v_config ->> 'criteria' when 'click_rate' then 'click_rate' else 'open_rate' end,
    coalesce((v_config ->> 'sample_percent')::numeric, 50)::int, coalesce((v_config ->> 'hours')::numeric, 4)::int) returning * into v_test;
  insert into public.heraldo_ab_variants (workspace_id, test_id, variant_label, subject)
  select p_job.workspace_id, v_test.id, chr(64 + n::int), subject from unnest(v_subjects) with ordinality e (subject, n);
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, footer, pictures)
  select v.id, m.workspace_id, m.app, m.can_leave, m.is_automatic, m.is_followed, m.from_name, m.from_email, m.reply_to, v.subject, m.html, m.footer, m.pictures
  from public.heraldo_ab_variants v join public.mailings m on m.id = p_job.id where v.test_id = v_test.id;
  update public.heraldo_send_jobs set last_subscriber = gen_random_uuid(),
    test_left = greatest(array_length(v_subjects, 1), ceil(total_recipients * v_test.test_sample_percent / 100.0)) where id = p_job.id;
end $$;

-- The mailings that carry a job's letters: its own, and one for each subject line that it tries.
create or replace function app.heraldo_mailings(p_job_id uuid) returns uuid[] language sql stable set search_path = '' as $$
  select array_agg(v.id) || p_job_id from public.heraldo_ab_variants v join public.heraldo_ab_tests t on t.id = v.test_id where t.job_id = p_job_id
$$;

create or replace function app.heraldo_job_of(p_mailing_id uuid) returns uuid language sql stable set search_path = '' as $$
  select coalesce((select t.job_id from public.heraldo_ab_variants v join public.heraldo_ab_tests t on t.id = v.test_id where v.id = p_mailing_id), p_mailing_id)
$$;

-- The part of the list that is tried has been written to; the others wait for what it says.
create or replace function app.heraldo_await_winner(p_job_id uuid) returns void language plpgsql set search_path = '' as $$
declare v_test public.heraldo_ab_tests;
begin
  update public.heraldo_send_jobs set test_left = 0, last_subscriber = '00000000-0000-0000-0000-000000000000' where id = p_job_id;
  update public.heraldo_ab_tests set ends_at = now() + test_duration_hours * interval '1 hour' where job_id = p_job_id returning * into v_test;
  perform public.schedule_work('heraldo-test', jsonb_build_object('test_id', v_test.id), v_test.ends_at, v_test.id::text);
end $$;

-- Ends a test when its time is up, or when somebody has seen enough, and has the better line go to everybody else.
create or replace function public.heraldo_end_test(p_test_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_test public.heraldo_ab_tests;
  v_best public.heraldo_ab_variants;
  v_is_tie boolean;
begin
  select * into v_test from public.heraldo_ab_tests where id = p_test_id for update;
  if auth.uid() is not null and not coalesce(v_test.workspace_id = any (app.my_workspaces('editor')), false) then
    raise exception 'Only editors of this workspace can do that.' using errcode = '42501';
  end if;
  -- Paused, it is planned anew when it goes on.
  if v_test.status is distinct from 'running' then return null; end if;

  with rated as (
    select v.id, variant_label, case v_test.winner_criteria when 'click_rate' then clicks else opens end::numeric / greatest(sends, 1) as rate
    from public.heraldo_ab_variants v where test_id = p_test_id
  ), best as (select max(rate) as rate from rated)
  select count(*) > 1, (array_agg(id order by variant_label))[1] into v_is_tie, v_best.id from rated join best using (rate);
  update public.heraldo_ab_variants set is_chosen = id = v_best.id, is_winner = id = v_best.id and not v_is_tie where test_id = p_test_id;
  select * into v_best from public.heraldo_ab_variants where id = v_best.id;
  update public.heraldo_ab_tests set status = 'completed', completed_at = now() where id = p_test_id;
  update public.heraldo_send_jobs set test_left = 0, last_subscriber = '00000000-0000-0000-0000-000000000000' where id = v_test.job_id;
  update public.mailings set has_more = true where id = v_test.job_id and status <> 'ended';
  perform public.wake_mail();
  return case when v_is_tie then 'Neither was better, so the first line goes to everybody else.'
    else format('“%s” goes to everybody else.', v_best.subject) end;
end $$;
select app.offer('public.heraldo_end_test(uuid)', 'authenticated');

-- A test stands still with its campaign, and ends with it.
create or replace function app.heraldo_move_test(p_job_id uuid, p_action text) returns void language plpgsql set search_path = '' as $$
declare v_test public.heraldo_ab_tests;
begin
  update public.heraldo_ab_tests set status = case p_action when 'pause' then 'paused' when 'resume' then 'running' else 'completed' end,
    completed_at = case when p_action not in ('pause', 'resume') then now() end
  where job_id = p_job_id and status in ('running', 'paused') returning * into v_test;
  if p_action = 'resume' and v_test.ends_at is not null then
    perform public.schedule_work('heraldo-test', jsonb_build_object('test_id', v_test.id), greatest(v_test.ends_at, now()), v_test.id || ' ' || now());
  end if;
end $$;
