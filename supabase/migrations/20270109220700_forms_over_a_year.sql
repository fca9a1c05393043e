-- How many answers of a form were deleted because their time was over: whoever gave them still has their place.
create table app.inquira_expired (
  form_id uuid primary key references public.inquira_forms on delete cascade,
  answers bigint not null
);
grant select on app.inquira_expired to authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inquira_counts(uuid);

create or replace function app.inquira_is_open(p_form public.inquira_forms) returns boolean
language sql stable security definer set search_path = '' as $$
  -- Without an author, nobody could read what comes in.
  select p_form.status = 'published' and p_form.user_id is not null and not exists (select from public.inquira_trash where form_id = p_form.id)
    and coalesce((p_form.settings ->> 'closesOn')::date >= app.workspace_day(p_form.workspace_id), true)
    -- Counted only where there is a limit. Whose answer is no longer kept, their place is taken all the same.
    and case when p_form.settings ? 'mostResponses' then (p_form.settings ->> 'mostResponses')::int
      > (select count(*) from public.inquira_responses where form_id = p_form.id and not partial)
        + coalesce((select answers from app.inquira_expired where form_id = p_form.id), 0) else true end
$$;

create or replace function app.inquira_note_words() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.inquira_forms set updated_at = now() where id in (select form_id from worded);
  return null;
end $$;

create or replace function public.inquira_care() returns void language plpgsql security definer set search_path = '' as $$
declare v public.inquira_responses;
begin
  -- Whoever hasn't gone on for an hour has stopped.
  for v in
    update public.inquira_responses set left_at = now() where id in (
      select id from public.inquira_responses where partial and left_at is null and submitted_at < now() - interval '1 hour'
      order by submitted_at limit 500 for update skip locked)
    returning *
  loop
    perform app.happened(v, 'partial', '{}', jsonb_build_object('by', v.respondent));
    perform app.inquira_tell('submission.partial', f, v) from public.inquira_forms f where id = v.form_id;
  end loop;
  delete from public.inquira_forms where id in (select form_id from public.inquira_trash where deleted_at < now() - interval '30 days' limit 20);
  with gone as (
    delete from public.inquira_responses where id in (
      select r.id from public.inquira_forms f join public.inquira_responses r on r.form_id = f.id
      where app.whole(f.settings ->> 'retentionDays') > 0
        and r.submitted_at < now() - app.days(f.settings ->> 'retentionDays') limit 2000)
    returning form_id, partial)
  insert into app.inquira_expired as e (form_id, answers) select form_id, count(*) from gone where not partial group by 1
  on conflict (form_id) do update set answers = e.answers + excluded.answers;
  delete from public.inquira_files where id in (
    select id from public.inquira_files where response_id is null and created_at < now() - interval '2 days' limit 1000);
end $$;

select app.offer('public.inquira_care()', 'service_role');

create or replace function public.inquira_counts(p_workspace_id uuid)
returns table (form_id uuid, views bigint, responses bigint, partials bigint, expired bigint) language sql stable set search_path = '' as $$
  select f.id, coalesce(v.views, 0), coalesce(r.responses, 0), coalesce(r.partials, 0),
    coalesce(e.answers, 0)
  from public.inquira_forms f
  left join app.inquira_expired e on e.form_id = f.id
  left join (select v.form_id, sum(v.views)::bigint as views from public.inquira_form_views v group by 1) v on v.form_id = f.id
  left join (
    select r.form_id, count(*) filter (where not r.partial) as responses, count(*) filter (where r.partial) as partials
    from public.inquira_responses r where r.workspace_id = p_workspace_id group by 1) r on r.form_id = f.id
  where f.workspace_id = p_workspace_id
$$;

select app.offer('public.inquira_counts(uuid)', 'authenticated');

create or replace function public.inquira_latest_answers(p_form_id uuid, p_question_id text)
returns table (id uuid, version_id uuid, respondent text, answer jsonb) language sql stable set search_path = '' as $$
  select r.id, r.version_id, r.respondent, r.answers -> p_question_id from public.inquira_responses r
  where r.form_id = p_form_id and not r.partial and r.answers ? p_question_id order by r.submitted_at desc, r.id limit 8
$$;

select app.offer('public.inquira_latest_answers(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger words_added after insert on public.inquira_form_languages referencing new table as worded
  for each statement execute function app.inquira_note_words();
create trigger words_changed after update on public.inquira_form_languages referencing new table as worded
  for each statement execute function app.inquira_note_words();
create trigger words_removed after delete on public.inquira_form_languages referencing old table as worded
  for each statement execute function app.inquira_note_words();
create trigger words_added after insert on public.inquira_translations referencing new table as worded
  for each statement execute function app.inquira_note_words();
create trigger words_changed after update on public.inquira_translations referencing new table as worded
  for each statement execute function app.inquira_note_words();
