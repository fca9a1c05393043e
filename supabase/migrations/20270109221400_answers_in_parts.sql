-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inquira_care();

create or replace function public.inquira_remove_answers(p_form_id uuid) returns bigint language sql set search_path = '' as $$
  with gone as (
    delete from public.inquira_responses where id in (select id from public.inquira_responses where form_id = p_form_id limit 2000) returning id)
  select count(*) from gone
$$;

select app.offer('public.inquira_remove_answers(uuid)', 'authenticated');

create or replace function public.inquira_care() returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v public.inquira_responses;
  v_is_more boolean;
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
  with gone as (
    delete from public.inquira_responses where id in (
      select r.id from public.inquira_forms f join public.inquira_responses r on r.form_id = f.id
      where f.id in (select form_id from public.inquira_trash where deleted_at < now() - interval '30 days')
        or app.whole(f.settings ->> 'retentionDays') > 0 and r.submitted_at < now() - app.days(f.settings ->> 'retentionDays') limit 2000)
    returning form_id, partial),
  noted as (
    insert into app.inquira_expired as e (form_id, answers) select form_id, count(*) from gone where not partial group by 1
    on conflict (form_id) do update set answers = e.answers + excluded.answers)
  select count(*) = 2000 into v_is_more from gone;
  delete from public.inquira_forms where id in (
    select form_id from public.inquira_trash t where deleted_at < now() - interval '30 days'
      and not exists (select from public.inquira_responses r where r.form_id = t.form_id) limit 20);
  delete from public.inquira_files where id in (
    select id from public.inquira_files where response_id is null and created_at < now() - interval '2 days' limit 1000);
  return v_is_more;
end $$;

select app.offer('public.inquira_care()', 'service_role');
set check_function_bodies = on;
-- End of the functions.
