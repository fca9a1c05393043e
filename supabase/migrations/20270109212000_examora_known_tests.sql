-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_invite(
  p_assessment_id uuid, p_candidate_ids uuid[], p_expires_at timestamptz default null, p_subject text default null, p_body text default null,
  p_again boolean default false
) returns int language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_gaps text[];
  v_known uuid[];
  v public.examora_invitations[];
begin
  select * into a from public.examora_assessments where id = p_assessment_id for update;
  perform app.require_exam(a.workspace_id);
  v_gaps := app.examora_gaps(a);
  if a.status in ('closed', 'archived') then raise exception 'This assessment is closed. Open it again to invite people.' using errcode = 'PT422';
  elsif v_gaps <> '{}' then raise exception 'Nobody can be invited yet. %', v_gaps[1] using errcode = 'PT422';
  elsif p_expires_at <= now() then raise exception 'The invitation would end before it arrives.' using errcode = 'PT422';
  elsif cardinality(p_candidate_ids) > 1000 then raise exception 'Invite no more than 1,000 people at once.' using errcode = 'PT422'; end if;
  update public.examora_assessments set status = 'active' where id = a.id and status = 'draft';
  if not p_again then
    v_known := array(select i.candidate_id from public.examora_invitations i join public.examora_papers p on p.id = i.paper_id
      where i.candidate_id = any (p_candidate_ids) and i.status = 'completed' and (i.assessment_id = a.id or p.question_ids && array(
        select id from public.examora_questions where test_id::text in (select t ->> 'test_id' from jsonb_array_elements(a.tests) t))));
  end if;
  with added as (
    insert into public.examora_invitations (workspace_id, assessment_id, candidate_id, candidate_name, candidate_email, assessment_title, expires_at, created_by)
    select a.workspace_id, a.id, c.id, c.name, c.email, a.title, p_expires_at, auth.uid() from public.examora_candidates c
    where c.id = any (p_candidate_ids) and c.workspace_id = a.workspace_id and c.id <> all (app.my_own_candidates())
      and c.id <> all (coalesce(v_known, '{}'))
    on conflict do nothing returning *)
  select coalesce(array_agg(added::public.examora_invitations), '{}') into v from added;
  if v = '{}' then return 0; end if;
  perform app.examora_guard_practice(a);
  if coalesce(trim(p_body), '') <> '' then
    perform app.examora_write(a.workspace_id, array(select (i).candidate_id from unnest(v) i), 'assessment_invite', p_subject, p_body, a.id);
  end if;
  perform app.happened(v, 'invited', '{}', jsonb_build_object('assessment_id', a.id));
  return cardinality(v);
end $$;

select app.offer('public.examora_invite(uuid,uuid[],timestamptz,text,text,boolean)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
